import { Component, ElementRef, EventEmitter, inject, Input, type OnDestroy, type OnInit, Output } from '@angular/core';
import type { NewerWork } from '@core/classes/outbox/outbox';
import { confirmSendingAnyway } from '@core/components/newer-version/newer-version';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreCollapsibleItemDirective } from '@core/directives/collapsible-item';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { FileEntry } from '@core/native/file-system';
import { CoreNetwork } from '@core/services/network';
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreRefusedWork, isOpen, type RefusedPiece } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils, ToastDuration } from '@core/services/utils/dom';
import { getPlainLines, replaceNewLines } from '@core/services/utils/text/html';
import { CoreUtils } from '@core/services/utils/utils';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { waitWhileThere } from '@core/utils/wait-briefly';
import { CoreLocalFileComponent } from '../local-file/local-file';

/** All notices that exist. On a tablet, the same work can have one in a list and one in the form beside it. */
const notices = new Set<CoreRefusedWorkComponent>();

/** Says why the site has refused something, and what the user can do with it. */
@Component({
    selector: 'core-refused-work',
    imports: [
        BASIC_PARTS,
        CoreCollapsibleItemDirective,
        CoreFormatTextDirective,
        CoreLocalFileComponent,
        CoreNoticeComponent,
    ],
    templateUrl: './refused-work.html',
    styleUrl: './refused-work.scss',
})
export class CoreRefusedWorkComponent implements OnDestroy, OnInit {
    @Input({ required: true }) work!: RefusedPiece;

    /** Beside the work itself the reason is enough. Above its form stands what it is, and elsewhere all of it. */
    @Input() show: 'reason' | 'text' | 'all' = 'text';

    /** Whether a form with the work is open beside the notice. A notice inside a `form` element knows that by itself. */
    @Input() isEdited = false;

    /** It was sent, or deleted. */
    @Output() readonly settled = new EventEmitter<void>();

    /** For plain words: puts the row back into the form, which keeps it from then on. */
    @Output() readonly change = new EventEmitter<never>();

    protected files: FileEntry[] = [];
    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    async ngOnInit(): Promise<void> {
        notices.add(this);
        if (this.show === 'all') {
            this.files = await CoreRefusedWork.getFiles(this.work, this.siteId);
        }
    }

    ngOnDestroy(): void {
        notices.delete(this);
    }

    /** While a form has the work, only the form sends it: the stored row lacks the corrections on the screen. */
    protected get canSendAgain(): boolean {
        return ![...notices].some(notice => notice.work.row === this.work.row && notice.isInForm);
    }

    private get isInForm(): boolean {
        return this.isEdited || !!this.element.closest('form');
    }

    /** Whether its form is on another page. That of something new has an address without its name. */
    protected get isElsewhere(): boolean {
        return !!this.work.page && !isOpen(this.work) && !this.isInForm;
    }

    protected async open(): Promise<void> {
        await CoreRefusedWork.open(this.work, this.siteId);
    }

    protected async sendAgain(): Promise<void> {
        const { work } = this;
        const newer = await this.findNewerWork();
        if (newer) {
            await confirmSendingAnyway(work, newer);
        } else if (work.isoutdated) {
            // The site has nothing to show beside it: the attempt of a lesson was finished on another device, for example.
            await confirmSendingAnyway(work, { row: work.row, reason: work.reason });
        }

        const modal = await CoreDomUtils.showModalLoading('core.sending', true);
        try {
            void showSent(work, await CoreOutboxJob.sendAgain(work, this.siteId, newer));
        } finally {
            await modal.dismiss();
            this.settled.emit();
        }
    }

    protected async returnToForm(): Promise<void> {
        this.change.emit(JSON.parse(this.work.row) as never);
        await CoreOutboxJob.discard(this.work, this.siteId);
        this.settled.emit();
    }

    protected async copy(): Promise<void> {
        await CoreUtils.copyToClipboard(getPlainLines(replaceNewLines(this.work.text, '<br>')));
    }

    protected async discard(): Promise<void> {
        // Beside an action such as "Delete your submission", a second "Delete" would be misread.
        await (this.work.label
            ? CoreDomUtils.showConfirm(
                  Translate.instant('core.areyousure'),
                  undefined,
                  Translate.instant('core.discard'),
              )
            : CoreDomUtils.showDeleteConfirm());
        await CoreOutboxJob.discard(this.work, this.siteId);
        this.settled.emit();
    }

    /** Resolves with nothing when the site doesn't answer: the outbox checks again before it sends. */
    private async findNewerWork(): Promise<NewerWork | undefined> {
        const find = (): Promise<NewerWork | undefined> =>
            waitWhileThere(CoreOutboxJob.findNewerWork(this.work, this.siteId), CoreSites.getCurrentSite());

        return CoreNetwork.isOnline() ? ignoreErrors(CoreDomUtils.whileLoading(find, 'core.sending')) : undefined;
    }
}

function showSent({ label }: RefusedPiece, isOnSite: boolean): Promise<unknown> {
    if (!label) {
        return CoreDomUtils.showSaved(isOnSite);
    }

    const text = Translate.instant(isOnSite ? 'core.success' : 'core.datastoredoffline');

    return CoreDomUtils.showToast(Translate.instant('core.labelledtext', { label, text }), false, ToastDuration.LONG);
}
