import { Validators } from '@angular/forms';
import { Md5 } from 'ts-md5';
import { CoreSyncBaseProvider } from '@core/classes/base-sync';
import { CoreCache } from '@core/classes/cache';
import { CoreDelegate } from '@core/classes/delegate';
import { CoreAjaxError } from '@core/classes/errors/ajaxerror';
import { CoreAjaxWSError } from '@core/classes/errors/ajaxwserror';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreCaptureError } from '@core/classes/errors/captureerror';
import { CoreError } from '@core/classes/errors/error';
import { CoreErrorWithOptions } from '@core/classes/errors/errorwithoptions';
import { CoreHttpError } from '@core/classes/errors/httperror';
import { CoreLoginError } from '@core/classes/errors/loginerror';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreSilentError } from '@core/classes/errors/silenterror';
import { CoreSiteError } from '@core/classes/errors/siteerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreInterceptor } from '@core/classes/interceptor';
import { CoreSite } from '@core/classes/site/site';
import { SQLiteDB } from '@core/classes/sqlitedb';
import { CoreConstants } from '@core/constants';
import { CoreBlockDelegate } from '@core/features/block/services/block-delegate';
import { CoreBlockHelper } from '@core/features/block/services/block-helper';
import { CoreComments } from '@core/features/comments/services/comments';
import { CoreCommentsOffline } from '@core/features/comments/services/comments-offline';
import { CoreCommentsSync } from '@core/features/comments/services/comments-sync';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import { CoreContentLinksModuleGradeHandler } from '@core/features/contentlinks/classes/module-grade-handler';
import { CoreContentLinksModuleIndexHandler } from '@core/features/contentlinks/classes/module-index-handler';
import { CoreContentLinksModuleListHandler } from '@core/features/contentlinks/classes/module-list-handler';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import { CoreCourseResourcePrefetchHandlerBase } from '@core/features/course/classes/resource-prefetch-handler';
import { CoreCourseUnsupportedModuleComponent } from '@core/features/course/components/unsupported-module/unsupported-module';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { CoreCourseOffline } from '@core/features/course/services/course-offline';
import { CoreCourseOptionsDelegate } from '@core/features/course/services/course-options-delegate';
import { CoreCourseFormatDelegate } from '@core/features/course/services/format-delegate';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import { CoreCourseModuleDelegate } from '@core/features/course/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import { CoreCourseSync } from '@core/features/course/services/sync';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreCoursesHelper } from '@core/features/courses/services/courses-helper';
import { CoreCoursesDashboard } from '@core/features/courses/services/dashboard';
import { CoreEditorOffline } from '@core/features/editor/services/editor-offline';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { CoreFileUploaderDelegate } from '@core/features/fileuploader/services/fileuploader-delegate';
import { CoreFileUploaderHelper } from '@core/features/fileuploader/services/fileuploader-helper';
import { CoreFilter } from '@core/features/filter/services/filter';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { CoreFilterHelper } from '@core/features/filter/services/filter-helper';
import { CoreGrades } from '@core/features/grades/services/grades';
import { CoreGradesHelper } from '@core/features/grades/services/grades-helper';
import { CoreLoginHelper } from '@core/features/login/services/login-helper';
import { CoreMainMenuHomeDelegate } from '@core/features/mainmenu/services/home-delegate';
import { CoreMainMenu } from '@core/features/mainmenu/services/mainmenu';
import { CoreMainMenuDelegate } from '@core/features/mainmenu/services/mainmenu-delegate';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CorePushNotifications } from '@core/features/pushnotifications/services/pushnotifications';
import { CoreQuestionBehaviourBaseHandler } from '@core/features/question/classes/base-behaviour-handler';
import { CoreQuestionBaseHandler } from '@core/features/question/classes/base-question-handler';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import { CoreRating } from '@core/features/rating/services/rating';
import { CoreRatingOffline } from '@core/features/rating/services/rating-offline';
import { CoreRatingSync } from '@core/features/rating/services/rating-sync';
import { CoreReminders } from '@core/features/reminders/services/reminders';
import { CoreReportBuilder } from '@core/features/reportbuilder/services/reportbuilder';
import { CoreSearchHistory } from '@core/features/search/services/search-history';
import { CoreSettingsDelegate } from '@core/features/settings/services/settings-delegate';
import { CoreSettingsHelper } from '@core/features/settings/services/settings-helper';
import { CoreSharedFiles } from '@core/features/sharedfiles/services/sharedfiles';
import { CoreSharedFilesHelper } from '@core/features/sharedfiles/services/sharedfiles-helper';
import { CoreSiteHome } from '@core/features/sitehome/services/sitehome';
import { CoreStyles } from '@core/features/styles/services/styles';
import { CoreTag } from '@core/features/tag/services/tag';
import { CoreTagAreaDelegate } from '@core/features/tag/services/tag-area-delegate';
import { CoreTagHelper } from '@core/features/tag/services/tag-helper';
import { CoreUserSupport } from '@core/features/user/services/support';
import { CoreUser } from '@core/features/user/services/user';
import { CoreUserDelegate } from '@core/features/user/services/user-delegate';
import { CoreUserHelper } from '@core/features/user/services/user-helper';
import { CoreUserOffline } from '@core/features/user/services/user-offline';
import { CoreUserProfileFieldDelegate } from '@core/features/user/services/user-profile-field-delegate';
import { CoreUserSync } from '@core/features/user/services/user-sync';
import { CoreUserTours } from '@core/features/usertours/services/user-tours';
import { CoreAnalytics } from '@core/services/analytics';
import { CoreApp } from '@core/services/app';
import { CoreConfig } from '@core/services/config';
import { CoreCronDelegate } from '@core/services/cron';
import { CoreDB } from '@core/services/db';
import { CoreFile } from '@core/services/file';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreFileSession } from '@core/services/file-session';
import { CoreFilepool } from '@core/services/filepool';
import { CoreGeolocation } from '@core/services/geolocation';
import { CoreGroups } from '@core/services/groups';
import { CoreLang } from '@core/services/lang';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { CoreModals } from '@core/services/modals';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CorePlatform } from '@core/services/platform';
import { CorePluginFileDelegate } from '@core/services/plugin-file-delegate';
import { CoreScreen } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreCustomURLSchemes } from '@core/services/urlschemes';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreIframeUtils } from '@core/services/utils/iframe';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreWS } from '@core/services/ws';
import { DomSanitizer, Http, NgZone, Router } from '@core/singletons/angular';
import { CoreArray } from '@core/singletons/array';
import { CoreBrowser } from '@core/singletons/browser';
import { CoreColors } from '@core/singletons/colors';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import { CoreEvents } from '@core/singletons/events';
import { CoreForms } from '@core/singletons/forms';
import { CoreIcons } from '@core/singletons/icons';
import {
    ActionSheetController,
    AlertController,
    LoadingController,
    ModalController,
    PopoverController,
    ToastController,
} from '@core/singletons/ionic';
import { CoreLogger } from '@core/singletons/logger';
import { CoreMath } from '@core/singletons/math';
import { CoreMedia } from '@core/singletons/media';
import { CoreObject } from '@core/singletons/object';
import { CorePath } from '@core/singletons/path';
import { CoreSubscriptions } from '@core/singletons/subscriptions';
import { CoreText } from '@core/singletons/text';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { CoreUrl } from '@core/singletons/url';
import { CoreWindow } from '@core/singletons/window';
import { dayjs } from '@core/utils/dates';
import { CorePromisedValue } from '@core/utils/promised-value';
import { FormBuilder } from './form-builder';

/**
 * What scripts and templates of sites may use, by these names. Sites rely on them: a name that goes, or a method that changes,
 * breaks plug-ins that nobody here knows.
 */
export const LIBRARIES = {
    // Services.
    CoreAnalytics,
    CoreApp,
    CoreConfig,
    CoreCronDelegate,
    CoreCustomURLSchemes,
    CoreDB,
    CoreDomUtils,
    CoreFile,
    CoreFileHelper,
    CoreFileSession,
    CoreFilepool,
    CoreGeolocation,
    CoreGroups,
    CoreIframeUtils,
    CoreLang,
    CoreLocalNotifications,
    CoreMimetypeUtils,
    CoreModals,
    CoreNavigator,
    CoreNetwork,
    CorePlatform,
    CorePluginFileDelegate,
    CoreScreen,
    CoreSites,
    CoreSync,
    CoreTextUtils,
    CoreTimeUtils,
    CoreUrlUtils,
    CoreUtils,
    CoreWS,

    // Services of features.
    CoreBlockDelegate,
    CoreBlockHelper,
    CoreComments,
    CoreCommentsOffline,
    CoreCommentsSync,
    CoreContentLinksDelegate,
    CoreContentLinksHelper,
    CoreCourse,
    CoreCourseFormatDelegate,
    CoreCourseHelper,
    CoreCourseLogHelper,
    CoreCourseModuleDelegate,
    CoreCourseModulePrefetchDelegate,
    CoreCourseOffline,
    CoreCourseOptionsDelegate,
    CoreCourseSync,
    CoreCourses,
    CoreCoursesDashboard,
    CoreCoursesHelper,
    CoreEditorOffline,
    CoreFileUploader,
    CoreFileUploaderDelegate,
    CoreFileUploaderHelper,
    CoreFilter,
    CoreFilterDelegate,
    CoreFilterHelper,
    CoreGrades,
    CoreGradesHelper,
    CoreLoginHelper,
    CoreMainMenu,
    CoreMainMenuDelegate,
    CoreMainMenuHomeDelegate,
    CorePushNotifications,
    CorePushNotificationsDelegate,
    CoreQuestion,
    CoreQuestionBehaviourDelegate,
    CoreQuestionDelegate,
    CoreQuestionHelper,
    CoreRating,
    CoreRatingOffline,
    CoreRatingSync,
    CoreReminders,
    CoreReportBuilder,
    CoreSearchHistory,
    CoreSettingsDelegate,
    CoreSettingsHelper,
    CoreSharedFiles,
    CoreSharedFilesHelper,
    CoreSiteHome,
    CoreStyles,
    CoreTag,
    CoreTagAreaDelegate,
    CoreTagHelper,
    CoreUser,
    CoreUserDelegate,
    CoreUserHelper,
    CoreUserOffline,
    CoreUserProfileFieldDelegate,
    CoreUserSupport,
    CoreUserSync,
    CoreUserTours,

    // Helpers without state.
    CoreArray,
    CoreBrowser,
    CoreColors,
    CoreDirectivesRegistry,
    CoreDom,
    CoreEvents,
    CoreForms,
    CoreIcons,
    CoreLogger,
    CoreMath,
    CoreMedia,
    CoreObject,
    CorePath,
    CoreSubscriptions,
    CoreText,
    CoreTime,
    CoreUrl,
    CoreWindow,

    // Constants and errors.
    CoreAjaxError,
    CoreAjaxWSError,
    CoreCanceledError,
    CoreCaptureError,
    CoreConstants,
    CoreError,
    CoreErrorWithOptions,
    CoreHttpError,
    CoreLoginError,
    CoreNetworkError,
    CoreSilentError,
    CoreSiteError,
    CoreWSError,

    // Classes for what plug-ins make themselves.
    CoreCache,
    CoreDelegate,
    CoreInterceptor,
    CorePromisedValue,
    CoreSite,
    CoreSyncBaseProvider,
    SQLiteDB,
    CoreContentLinksHandlerBase,
    CoreContentLinksModuleGradeHandler,
    CoreContentLinksModuleIndexHandler,
    CoreContentLinksModuleListHandler,
    CoreCourseActivityPrefetchHandlerBase,
    CoreCourseResourcePrefetchHandlerBase,
    CoreCourseUnsupportedModuleComponent,
    CoreQuestionBaseHandler,
    CoreQuestionBehaviourBaseHandler,

    // The framework.
    DomSanitizer,
    Http,
    NgZone,
    Router,
    Translate,
    ActionSheetController,
    AlertController,
    FormBuilder,
    LoadingController,
    ModalController,
    PopoverController,
    ToastController,
    Validators,
    dayjs,
    Md5,
};
