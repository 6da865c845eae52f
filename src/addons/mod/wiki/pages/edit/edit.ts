import { Component, DestroyRef, ElementRef, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { FormControl, FormsModule } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import type { SiteVersion } from '@core/classes/outbox/outbox';
import { isSameContent } from '@core/classes/outbox/same-text';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { confirmVersion } from '@core/components/newer-version/newer-version';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreCourse } from '@core/features/course/services/course';
import { nameDraft } from '@core/features/editor/classes/draft-name';
import { sendForm } from '@core/features/editor/classes/send-form';
import { TextDraft } from '@core/features/editor/classes/text-draft';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import type { EditorDraftRow } from '@core/features/editor/services/database/editor';
import { CoreEditorOffline } from '@core/features/editor/services/editor-offline';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreDom } from '@core/singletons/dom';
import { CoreEvents } from '@core/singletons/events';
import { CoreForms } from '@core/singletons/forms';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import type { WikiNewPageRow } from '../../services/database/wiki';
import type { SubwikiKey, WikiSubwikiPage } from '../../services/types';
import { AddonModWiki, AddonModWikiProvider } from '../../services/wiki';
import { AddonModWikiOffline, getSubwikiOfPage } from '../../services/wiki-offline';
import { AddonModWikiSync } from '../../services/wiki-sync';

/** The site gives a page back to others when its writer hasn't been heard of for some time. Milliseconds. */
const RENEW_LOCK_TIME = 30_000;

/** Screens that come into view again have taken what was written by then. Milliseconds. */
const HAND_OVER_TIME = 200;

/** Where people write a page of a wiki, or one of its sections. */
@Component({
    selector: 'page-addon-mod-wiki-edit',
    imports: [
        CoreEditorRichTextEditorComponent,
        CoreLoadedComponent,
        CoreNoticeComponent,
        CoreUnsentWorkComponent,
        FORM_PARTS,
        FormsModule,
        PAGE_PARTS,
    ],
    templateUrl: './edit.html',
})
export class AddonModWikiEditPage implements CanLeave, OnDestroy, OnInit {
    @ViewChild('form') protected formElement?: ElementRef<HTMLFormElement>;

    readonly keepsDraft = true;

    cmId = 0;
    courseId = 0;

    /** What stands in the form. */
    pageTitle = '';
    content = '';

    /** The title is the user's to choose from the start. Later it can be changed as long as the page waits: it may be taken. */
    canEditTitle = false;

    /** Somebody else has changed the page meanwhile. */
    wrongVersionLock = false;

    /** The page that waits and is changed. */
    stored?: WikiNewPageRow;

    protected readonly component = AddonModWikiProvider.COMPONENT;
    protected readonly contentControl = new FormControl<string | null>('');
    protected readonly sync = AddonModWikiSync.instance;
    protected readonly loader = new CoreLoader({
        read: () => this.read(),
        errorText: 'addon.mod_wiki.errorloadingpage',
        logView: () => this.logView(),
    });

    /** Pages that the site doesn't have yet are known by their title alone. */
    private pageId?: number;

    /** The title that the page has on the site or on the device. Names its draft. Empty for a new page. */
    private knownTitle = '';

    /** Whether something was typed before the site had the page, and never saved. */
    private isBegunByTitle = false;
    private section?: string;
    private subwiki: SubwikiKey = {};

    /** What the form began with, or what was stored last. The user is asked before anything else is left. */
    private originalData = { title: '', content: '' };
    private version?: string;
    private subwikiFiles: RemoteFileInfo[] = [];
    private draftName = 'wiki';
    private titleDraft?: TextDraft;

    /** The text that was sent last: its receipt may have got lost. */
    private sentContent?: string;
    private forceLeave = false;
    private isShown = true;
    private renewLockInterval?: ReturnType<typeof setInterval>;
    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack({ isForm: true });
    private readonly destroyRef = inject(DestroyRef);
    private readonly siteId = CoreSites.getCurrentSiteId();
    private release?: () => void;

    protected get blockId(): string {
        return AddonModWikiSync.getSubwikiBlockId(this.subwiki);
    }

    /** Tells the drafts of different pages and sections apart. */
    protected get editorId(): string {
        const { draftName, knownTitle, pageId, section } = this;

        return [draftName, (!this.isBegunByTitle && pageId) || knownTitle, section].filter(Boolean).join('_');
    }

    protected get editorExtraParams(): Record<string, unknown> {
        const { knownTitle, isBegunByTitle, pageId, section, subwiki } = this;

        return pageId && !isBegunByTitle ? { pageid: pageId, section } : getTitleParams(knownTitle, subwiki);
    }

    ngOnInit(): void {
        const { route } = this;
        const getNumber = (name: string): number | undefined => CoreNavigator.getRouteNumberParam(name, { route });
        const title = CoreNavigator.getRouteParam('pageTitle', { route }) ?? '';

        this.cmId = getNumber('cmId') ?? 0;
        this.courseId = getNumber('courseId') ?? 0;
        this.pageId = getNumber('pageId');
        this.section = CoreNavigator.getRouteParam('section', { route });
        this.subwiki = {
            subwikiId: getNumber('subwikiId'),
            wikiId: getNumber('wikiId'),
            userId: getNumber('userId'),
            groupId: getNumber('groupId'),
        };
        // The title identifies a page that isn't sent yet, so the spaces inside it must stay as they are.
        this.pageTitle = this.knownTitle = this.originalData.title = title.replace(/[\r\n]+/g, ' ').trim();
        this.canEditTitle = !title;
        this.block(this.subwiki);
    }

    ngOnDestroy(): void {
        this.titleDraft?.save();
        clearInterval(this.renewLockInterval);
        this.release?.();
    }

    ionViewDidEnter(): void {
        this.isShown = true;
        if (this.renewLockInterval) {
            void ignoreErrors(this.renewLock());
        }
    }

    ionViewDidLeave(): void {
        this.isShown = false;
        setTimeout(() => AddonModWiki.consumeEditedPageData(), HAND_OVER_TIME);
    }

    async canLeave(): Promise<boolean> {
        if (!this.forceLeave) {
            if (this.hasDataChanged()) {
                await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
            }
            CoreForms.triggerFormCancelledEvent(this.formElement, this.siteId);
            this.titleDraft?.replace('');
        }

        return true;
    }

    protected changeTitle(title: string): void {
        this.pageTitle = title;
        this.titleDraft?.change(title);
    }

    protected async save(): Promise<void> {
        const title = this.pageTitle.trim();
        if (!title) {
            await CoreDomUtils.showErrorModal('addon.mod_wiki.titleshouldnotbeempty', true);

            return;
        }

        await CoreDomUtils.tryWhileLoading(
            async () => {
                const content = CoreTextUtils.restorePluginfileUrls(
                    CoreTextUtils.formatHtmlLines(this.content),
                    this.subwikiFiles,
                );
                const isOnSite = await (this.pageId
                    ? this.sendChange(this.pageId, content)
                    : sendForm(this.formElement, this.titleDraft, this.siteId, () => this.create(title, content)));

                CoreForms.triggerFormSubmittedEvent(this.formElement, isOnSite, this.siteId);
                this.titleDraft?.replace('');
                void CoreDomUtils.showSaved(isOnSite);
                if (isOnSite) {
                    CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'wiki' });
                }
                this.goToPage(title);
            },
            'addon.mod_wiki.errorsavingpage',
            'core.sending',
        );
    }

    /** The user has read that the page was changed, and puts this text in its place. */
    protected async keepOwnVersion(): Promise<void> {
        const { content: own, pageId = 0, section, siteId, subwikiFiles } = this;
        const read = async (): Promise<SiteVersion<object>> => {
            const { content = '', version = '' } = await AddonModWiki.getPageForEditing(pageId, section, false, siteId);
            const onSite = CoreTextUtils.replacePluginfileUrls(content, subwikiFiles);

            return { id: version, reason: '', compare: () => ({ onSite, own }) };
        };

        // The site is asked once more after the user has decided. Until it has answered, "Save" would find the old conflict again.
        const { version } = await CoreDomUtils.whileLoading(() =>
            confirmVersion<{ version?: string }>({ column: 'version', read }, { version: this.version }, siteId),
        );
        this.version = version;
        this.wrongVersionLock = false;
    }

    private async sendChange(pageId: number, content: string): Promise<boolean> {
        if (!CoreNetwork.isOnline()) {
            throw new CoreNetworkError();
        }

        // Somebody may have saved a moment ago.
        await this.renewLock();
        if (this.wrongVersionLock) {
            void CoreDom.scrollToElement(this.formElement!.nativeElement, '.conflict');

            throw new CoreError(Translate.instant('addon.mod_wiki.wrongversionlock'));
        }
        this.sentContent = content;
        await AddonModWiki.editPage(pageId, content, this.section, this.siteId, this.subwikiFiles);

        return true;
    }

    private async create(title: string, content: string): Promise<boolean> {
        const { cmId, courseId, siteId, stored, subwiki } = this;
        const isTaken = stored?.title !== title && (await AddonModWikiOffline.getNewPage(title, subwiki, siteId));

        // Two pages of a title would be one.
        if (isTaken) {
            throw new CoreError(Translate.instant('addon.mod_wiki.pageexists'));
        }

        try {
            const pageId = await AddonModWiki.newPage(title, content, { ...subwiki, cmId, courseId, siteId }, stored);
            if (pageId > 0) {
                this.pageId = pageId;
            }

            return pageId > 0;
        } catch (error) {
            // What the site has refused is on the device: nothing gets lost, and what is saved next takes its place.
            const refused = await AddonModWikiOffline.getNewPage(title, subwiki, siteId);
            if (refused) {
                this.stored = refused;
                this.originalData = { title, content: this.content };
            }

            throw error;
        }
    }

    /** Others may write the page while somebody who has changed nothing is in another tab of the menu. */
    private keepLock(): void {
        if (this.isShown || this.hasDataChanged()) {
            void ignoreErrors(this.renewLock());
        }
    }

    private async renewLock(): Promise<void> {
        if (this.pageId) {
            const { version } = await AddonModWiki.getPageForEditing(this.pageId, this.section, true, this.siteId);

            if (this.version === undefined || (version !== this.version && (await this.isOwnVersion(this.pageId)))) {
                this.version = version;
            }
            this.wrongVersionLock = version !== this.version;
        }
    }

    /** Whether what the site has now is what was sent from here, although nobody has heard of it. */
    private async isOwnVersion(pageId: number): Promise<boolean> {
        if (this.sentContent === undefined) {
            return false;
        }

        const { content = '' } = await AddonModWiki.getPageForEditing(pageId, this.section, false, this.siteId);

        return isSameContent(content, this.sentContent);
    }

    private hasDataChanged(): boolean {
        return this.pageTitle.trim() !== this.originalData.title || this.content !== this.originalData.content;
    }

    private read(): Promise<ShowContent> {
        if (this.pageId) {
            return this.readPage(this.pageId);
        }

        return this.canEditTitle ? this.readNewPage() : this.readTitledPage();
    }

    /** Reads a page that the site has. */
    private async readPage(pageId: number): Promise<ShowContent> {
        const { section, siteId } = this;
        const { title, ...contents } = await AddonModWiki.getPageContents(pageId, { siteId });
        const subwiki = {
            subwikiId: contents.subwikiid,
            wikiId: contents.wikiid,
            userId: contents.userid,
            groupId: contents.groupid,
        };
        const module = await this.fetchModuleAndCourseId(subwiki.wikiId);
        const [page, files, begunByTitle] = await Promise.all([
            AddonModWiki.getPageForEditing(pageId, section, false, siteId),
            ignoreErrors(AddonModWiki.getSubwikiFiles(subwiki.wikiId, { ...subwiki, cmId: module.cmId, siteId }), []),
            section ? undefined : this.findDraft(module.cmId, title, subwiki),
        ]);

        return () => {
            Object.assign(this, module, { isBegunByTitle: !!begunByTitle, pageId, subwikiFiles: files });
            this.knownTitle = title;
            this.block(subwiki);
            this.version = page.version;
            this.pageTitle = this.originalData.title = title;
            this.canEditTitle = false;
            this.setContent(CoreTextUtils.replacePluginfileUrls(page.content ?? '', files));
            this.renewLockInterval ??= setInterval(() => this.keepLock(), RENEW_LOCK_TIME);
        };
    }

    /** Prepares the form for a page that has neither a title nor a text yet. A draft may have both. */
    private async readNewPage(): Promise<ShowContent> {
        const { destroyRef, editorExtraParams, siteId } = this;
        const module = await this.fetchModuleAndCourseId(this.subwiki.wikiId);
        await AddonModWikiSync.waitForSync(this.blockId, siteId);

        const draftName = await nameDraft(destroyRef, ['module', module.cmId, 'wiki', editorExtraParams], siteId);
        const titleDraft = new TextDraft(['module', module.cmId, `${draftName}_title`, editorExtraParams], siteId);
        await titleDraft.load();

        return () => {
            Object.assign(this, module, { draftName, titleDraft, stored: undefined });
            this.pageTitle = titleDraft.text;
            this.setContent('');
        };
    }

    /** Reads a page that was opened by its title: it waits on the device, has reached the site since, or is yet to be written. */
    private async readTitledPage(): Promise<ShowContent> {
        const { knownTitle, siteId, subwiki } = this;
        const module = await this.fetchModuleAndCourseId(subwiki.wikiId);
        await AddonModWikiSync.waitForSync(this.blockId, siteId);

        const stored = await AddonModWikiOffline.getNewPage(knownTitle, subwiki, siteId);
        const onSite = stored ? undefined : await this.findOnSite(subwiki, module.cmId);
        if (onSite) {
            return this.readPage(onSite.id);
        }

        return () => {
            Object.assign(this, module, { stored });
            if (stored) {
                this.block(getSubwikiOfPage(stored));
            }
            this.setContent(stored?.cachedcontent ?? '');
        };
    }

    /**
     * The page was sent a moment ago, or somebody else has written it. What was begun here and never saved can still get another
     * title.
     */
    private async findOnSite(subwiki: SubwikiKey, cmId: number): Promise<WikiSubwikiPage | undefined> {
        const { knownTitle, siteId } = this;
        const draft = await this.findDraft(cmId, knownTitle, subwiki);

        return draft && !draft.originalcontent
            ? undefined
            : AddonModWiki.findPage(subwiki, knownTitle, siteId, ReadingStrategy.PREFER_NETWORK);
    }

    /** Of a page that the site didn't have. */
    private async findDraft(cmId: number, title: string, subwiki: SubwikiKey): Promise<EditorDraftRow | undefined> {
        const params = getTitleParams(title, subwiki);
        const draft = await ignoreErrors(
            CoreEditorOffline.getDraft('module', cmId, `id_wiki_${title}`, params, this.siteId),
        );

        return draft?.drafttext ? draft : undefined;
    }

    /** Links name the wiki only. */
    private async fetchModuleAndCourseId(wikiId?: number): Promise<{ cmId: number; courseId: number }> {
        const { cmId, courseId, siteId } = this;
        if (!wikiId || (cmId && courseId)) {
            return { cmId, courseId };
        }

        const readingStrategy = ReadingStrategy.PREFER_CACHE;
        const module = await CoreCourse.getModuleBasicInfoByInstance(wikiId, 'wiki', { readingStrategy, siteId });

        return { cmId: module.id, courseId: module.course };
    }

    private setContent(content: string): void {
        this.content = this.originalData.content = content;
        this.contentControl.setValue(content);
    }

    /** A page that waits isn't sent while it is changed. Only those wait that have a title, and that the site lacks. */
    private block(subwiki: SubwikiKey): void {
        const { canEditTitle, component, knownTitle, pageId, release, siteId } = this;
        const mayWait = !pageId && !canEditTitle;

        this.subwiki = subwiki;
        this.release = mayWait
            ? CoreSync.hold(component, AddonModWikiSync.getPageBlockId(subwiki, knownTitle), siteId)
            : undefined;
        release?.();
    }

    /** Hands the page over to the screen below, which shows it. */
    private goToPage(pageTitle: string): void {
        AddonModWiki.setEditedPageData({ ...this.subwiki, cmId: this.cmId, pageId: this.pageId, pageTitle });
        this.forceLeave = true;
        void this.goBack();
    }

    private logView(): void {
        const { pageId, section, subwiki } = this;
        const title = encodeURIComponent(this.originalData.title);
        const { subwikiId, wikiId, groupId = 0, userId = 0 } = subwiki;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: pageId ? 'mod_wiki_edit_page' : 'mod_wiki_new_page',
            name: this.originalData.title || Translate.instant('addon.mod_wiki.newpagehdr'),
            data: { id: wikiId, subwiki: subwikiId, category: 'wiki' },
            url: pageId
                ? `/mod/wiki/edit.php?pageid=${pageId}${section ? `&section=${encodeURIComponent(section)}` : ''}`
                : !title
                  ? `/mod/wiki/create.php?action=new&wid=${wikiId}&swid=${subwikiId}`
                  : subwikiId
                    ? `/mod/wiki/create.php?swid=${subwikiId}&title=${title}&action=new`
                    : `/mod/wiki/create.php?wid=${wikiId}&group=${groupId}&uid=${userId}&title=${title}`,
        });
    }
}

/** Each part of a wiki can have a page of that title. */
const getTitleParams = (title: string, { groupId, userId }: SubwikiKey): Record<string, unknown> => ({
    pagetitle: title,
    userid: userId || 0,
    groupid: groupId || 0,
});
