/*
 * Shows and changes the settings that hold for the whole app. When the page opens, the stored
 * values are read one after the other, and the page counts as loaded after the last of them. Most
 * handlers take the new value from a field, which must be set before they are called, then apply
 * it and have it stored by a shared method that reports failures. The language goes another way:
 * it is switched at once, a question with a time limit follows, and consent or the end of that
 * time empties the caches and reloads the app.
 */
import { Component, type OnInit } from '@angular/core';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { Permissions } from '@core/native/permissions';
import { CoreAnalytics } from '@core/services/analytics';
import { CoreConfig } from '@core/services/config';
import { CoreLang } from '@core/services/lang';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreIframeUtils } from '@core/services/utils/iframe';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreEvents } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import translatedLanguages from '../../../../../../generated/languages.json';
import { CoreColorScheme, CoreSettingsHelper, CoreZoomLevel } from '../../services/settings-helper';

/** Milliseconds that the user has to go back to a language they can read. */
const LANGUAGE_DELAY = 10_000;
/**
 * The size that 100 percent stands for. A zoom of 110 percent gives 110 * 16 / 100 = 17.6, rounded
 * to 18.
 */
const BASE_FONT_SIZE = 16;

/** Language, sizes and colours of the app, and how it behaves on every site. */
@Component({
    selector: 'page-core-app-settings-general',
    imports: [CoreLoadingComponent, FORM_PARTS, LIST_PARTS, PAGE_PARTS],
    templateUrl: './general.html',
})
export class CoreSettingsGeneralPage implements OnInit {
    /** Those that the app speaks, and the one in use. */
    languages: { code: string; name: string; isTranslated: boolean }[] = [];
    selectedLanguage = '';
    zoomLevels: { value: CoreZoomLevel; style: number; selected: boolean }[] = [];
    selectedZoomLevel = CoreZoomLevel.NONE;
    colorSchemes: CoreColorScheme[] = [];
    selectedScheme = CoreColorScheme.LIGHT;
    colorSchemeDisabled = false;
    richTextEditor = true;
    debugDisplay = false;
    analyticsSupported = false;
    analyticsEnabled = false;
    displayIframeHelp = false;
    loaded = false;

    /**
     * Timer of the latest language choice. It is kept in a field so that the next choice can stop
     * it.
     */
    private restart?: ReturnType<typeof setTimeout>;

    async ngOnInit(): Promise<void> {
        const { languages, zoomlevels } = CoreConstants.CONFIG;

        // Has to come first, because the filter below compares each code with it: 'szl' without
        // texts of its own is offered only while it is in use.
        this.selectedLanguage = await CoreLang.getCurrentLanguage();
        this.languages = Object.entries(languages)
            .map(([code, name]) => ({ code, name, isTranslated: translatedLanguages.includes(code) }))
            // That of the device counts for the site's texts also before the app speaks it.
            .filter(({ code, isTranslated }) => isTranslated || code === this.selectedLanguage)
            .sort((a, b) => a.name.localeCompare(b.name));
        await this.loadColorSchemes();

        this.selectedZoomLevel = await CoreSettingsHelper.getZoomLevel();
        this.zoomLevels = Object.entries(zoomlevels).map(([value, percentage]) => ({
            value: value as CoreZoomLevel,
            style: Math.round((percentage * BASE_FONT_SIZE) / 100),
            selected: value === this.selectedZoomLevel,
        }));

        // Switches are stored as 1 or 0. The second argument is what counts while nothing is
        // stored, so the editor starts switched on and the debug display switched off.
        this.richTextEditor = !!(await CoreConfig.get(CoreConstants.SETTINGS_RICH_TEXT_EDITOR, 1));
        this.debugDisplay = !!(await CoreConfig.get(CoreConstants.SETTINGS_DEBUG_DISPLAY, 0));
        this.analyticsSupported = CoreAnalytics.hasHandlers();
        // Without handlers the stored value is not even read and the switch stays off, whatever
        // was chosen before.
        this.analyticsEnabled =
            this.analyticsSupported && !!(await CoreConfig.get(CoreConstants.SETTINGS_ANALYTICS_ENABLED, 1));
        this.displayIframeHelp = CoreIframeUtils.shouldDisplayHelp();
        this.loaded = true;
    }

    /** Changes the language, and back again unless the user agrees or can't read the question. */
    async languageChanged(event: Event): Promise<void> {
        stop(event);

        // Asked from the service, since selectedLanguage holds the new choice by now. If 'de' was
        // left unanswered and 'fr' is chosen next, this is 'de', and cancelling leads back to
        // that.
        const previous = await CoreLang.getCurrentLanguage();
        const language = this.selectedLanguage;
        if (language === previous) {
            return;
        }

        // Of a choice whose question was closed without an answer.
        clearTimeout(this.restart);
        // In the language that the user surely knows.
        const cancelText = Translate.instant('core.cancel');
        // Done before the question is built, so that its message and the text of the other button
        // come in the new language. If the change fails, the question is asked all the same.
        await ignoreErrors(CoreLang.changeCurrentLanguage(language));

        // Shared by both buttons and the timer, so that a choice is carried out once at most.
        let isAnswered = false;
        const alert = await CoreDomUtils.showAlertWithOptions({
            message: Translate.instant('core.settings.changelanguagealert'),
            buttons: [
                {
                    text: cancelText,
                    role: 'cancel',
                    // The field has to go back together with the language, or the page would show
                    // a choice that is not in use.
                    handler: () => {
                        isAnswered = true;
                        this.selectedLanguage = previous;
                        void CoreLang.changeCurrentLanguage(previous);
                    },
                },
                {
                    text: Translate.instant('core.settings.changelanguage', {
                        $a: CoreConstants.CONFIG.languages[language],
                    }),
                    cssClass: 'timed-button',
                    handler: () => {
                        isAnswered = true;
                        void this.applyLanguageAndRestart();
                    },
                },
            ],
        });

        // The buttons do not stop this timer. It fires after ten seconds in any case and does
        // nothing if one of them was pressed. Closing the alert in another way leaves the flag
        // false, which counts as consent once the time is over.
        this.restart = setTimeout(async () => {
            if (!isAnswered) {
                await alert.dismiss();
                await this.applyLanguageAndRestart();
            }
        }, LANGUAGE_DELAY);
    }

    /** Builds the screens anew and fetches all content again, in the new language. */
    async applyLanguageAndRestart(): Promise<void> {
        // When the accounts can't be read the list is empty, and the restart goes on without
        // touching any cache.
        const sites = (await ignoreErrors(CoreSites.getSitesInstances())) ?? [];
        // Waited for before the reload, so that the new screens do not start while old content
        // still counts as valid. An account that fails does not hold up the others.
        await CoreUtils.allPromisesIgnoringErrors(sites.map(site => site.invalidateWsCache()));

        // Listeners hear of the change here and not when the language is switched, so a choice
        // that is taken back is never announced.
        CoreEvents.trigger(CoreEvents.LANGUAGE_CHANGED, await CoreLang.getCurrentLanguage());
        await CoreNavigator.navigate('/reload', { reset: true });
    }

    zoomLevelChanged(event: Event, value: CoreZoomLevel): void {
        stop(event);

        this.selectedZoomLevel = value;
        // Moves the mark to the chosen level and takes it from the others, as each entry carries a
        // flag of its own.
        this.zoomLevels.forEach(level => (level.selected = level.value === value));
        CoreSettingsHelper.applyZoomLevel(value);
        void this.keep(CoreConstants.SETTINGS_ZOOM_LEVEL, value);
    }

    colorSchemeChanged(event: Event): void {
        stop(event);

        CoreSettingsHelper.setColorScheme(this.selectedScheme);
        void this.keep(CoreConstants.SETTINGS_COLOR_SCHEME, this.selectedScheme);
    }

    richTextEditorChanged(event: Event): void {
        stop(event);
        void this.keep(CoreConstants.SETTINGS_RICH_TEXT_EDITOR, this.richTextEditor ? 1 : 0);
    }

    debugDisplayChanged(event: Event): void {
        stop(event);
        void this.keep(CoreConstants.SETTINGS_DEBUG_DISPLAY, this.debugDisplay ? 1 : 0);
        CoreDomUtils.setDebugDisplay(this.debugDisplay);
    }

    /**
     * Stores the choice after the service has taken it. If that call fails, nothing is stored.
     */
    async analyticsEnabledChanged(event: Event): Promise<void> {
        stop(event);
        await CoreAnalytics.enableAnalytics(this.analyticsEnabled);
        void this.keep(CoreConstants.SETTINGS_ANALYTICS_ENABLED, this.analyticsEnabled ? 1 : 0);
    }

    openNativeSettings(event: Event): void {
        stop(event);
        void Permissions.openAppSettings();
    }

    /** The choice counts at once. On a full disk it would be gone with the next start, and nobody knew why. */
    private async keep(setting: string, value: string | number): Promise<void> {
        // Handles a failed write itself, so callers can go on without waiting for it. What was
        // applied before stays applied.
        try {
            await CoreConfig.set(setting, value);
        } catch (error) {
            await CoreDomUtils.showErrorModal(error);
        }
    }

    /**
     * Has three outcomes. With a forced scheme the list stays empty. Where the site rules schemes
     * out, light is the sole entry and selectedScheme keeps its initial value, also light.
     * Otherwise the allowed schemes are listed and the stored one is selected, or light if none is
     * stored.
     */
    private async loadColorSchemes(): Promise<void> {
        if (CoreConstants.CONFIG.forceColorScheme) {
            return;
        }

        this.colorSchemeDisabled = CoreSettingsHelper.isColorSchemeDisabledInSite();
        if (this.colorSchemeDisabled) {
            this.colorSchemes = [CoreColorScheme.LIGHT];

            return;
        }

        this.colorSchemes = CoreSettingsHelper.getAllowedColorSchemes();
        this.selectedScheme = await CoreConfig.get(CoreConstants.SETTINGS_COLOR_SCHEME, CoreColorScheme.LIGHT);
    }
}

/** Keeps the event of a control from what is around it. */
function stop(event: Event): void {
    event.stopPropagation();
    event.preventDefault();
}
