import { Component, ElementRef, EventEmitter, inject, Input, type OnInit, Output } from '@angular/core';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreCollapsibleItemDirective } from '@core/directives/collapsible-item';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { FileEntry } from '@core/native/file-system';
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreRefusedWork, isOpen, type RefusedPiece } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreLocalFileComponent } from '../local-file/local-file';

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
export class CoreRefusedWorkComponent implements OnInit {
    @Input({ required: true }) work!: RefusedPiece;

    /** Beside the work itself the reason is enough. Above its form stands what it is, and elsewhere all of it. */
    @Input() show: 'reason' | 'text' | 'all' = 'text';

    /** It was sent, or deleted. */
    @Output() readonly settled = new EventEmitter<void>();

    /** For plain words: puts the row back into the form, which keeps it from then on. */
    @Output() readonly change = new EventEmitter<never>();

    protected files: FileEntry[] = [];
    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    async ngOnInit(): Promise<void> {
        if (this.show === 'all') {
            this.files = await CoreRefusedWork.getFiles(this.work, this.siteId);
        }
    }

    /** Whether its form is on another page. That of something new has an address without its name. */
    protected get isElsewhere(): boolean {
        return !!this.work.page && !isOpen(this.work) && !this.element.closest('form');
    }

    protected async open(): Promise<void> {
        await CoreRefusedWork.open(this.work, this.siteId);
    }

    protected async sendAgain(): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading('core.sending', true);
        try {
            void CoreDomUtils.showSaved(await CoreOutboxJob.sendAgain(this.work, this.siteId));
        } finally {
            await modal.dismiss();
            this.settled.emit();
        }
    }

    protected async takeBack(): Promise<void> {
        this.change.emit(JSON.parse(this.work.row) as never);
        await CoreOutboxJob.discard(this.work, this.siteId);
        this.settled.emit();
    }

    protected async copy(): Promise<void> {
        await CoreUtils.copyToClipboard(CoreTextUtils.cleanTags(this.work.text).replace(/<br>/g, '\n'));
    }

    protected async discard(): Promise<void> {
        await CoreDomUtils.showDeleteConfirm();
        await CoreOutboxJob.discard(this.work, this.siteId);
        this.settled.emit();
    }
}
