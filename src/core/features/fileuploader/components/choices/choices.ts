import { Component, ElementRef, inject, Input, type OnInit } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { runAction } from '@core/directives/action';
import { ignoreErrors } from '@core/utils/promises';
import {
    CoreFileUploaderDelegate,
    type UploadHandlerData,
    type UploadHandlerResult,
} from '../../services/fileuploader-delegate';
import { CoreFileUploaderHelper } from '../../services/fileuploader-helper';

/** The sheet with the ways to get a file. It stays open until one of them has ended well, so that people can try another. */
@Component({
    selector: 'core-fileuploader-choices',
    imports: [BASIC_PARTS],
    templateUrl: './choices.html',
    styleUrl: './choices.scss',
})
export class CoreFileUploaderChoicesComponent implements OnInit {
    /** What is chosen, in the user's language. */
    @Input() title?: string;
    @Input() maxSize = -1;

    /** Whether the file is sent at once. */
    @Input() upload = false;
    @Input() allowOffline = false;
    @Input() mimetypes?: readonly string[];

    /** Settles when the choice has ended. */
    @Input() end?: PromiseLike<unknown>;

    protected choices: UploadHandlerData[] = [];

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    async ngOnInit(): Promise<void> {
        void ignoreErrors(this.end).then(() => this.close());

        // A camera may have been plugged in since the app started.
        await CoreFileUploaderDelegate.updateHandlers();
        this.choices = CoreFileUploaderDelegate.getHandlers(this.mimetypes).map(handler => handler.getData());
    }

    async close(): Promise<void> {
        await this.element.closest('ion-modal')?.dismiss();
    }

    protected async choose({ action }: UploadHandlerData): Promise<void> {
        await this.finish(action(this.maxSize, this.upload, this.allowOffline, this.mimetypes));
    }

    protected async treatFile({ treatFile }: UploadHandlerData, row: HTMLElement, event: Event): Promise<void> {
        const input = event.target as HTMLInputElement;
        const file = input.files?.[0];
        // Or choosing the same file again would be no change.
        input.value = '';

        if (file && treatFile) {
            // The row shows that it is busy. The field in it has to stay invisible.
            await runAction(row, event, () =>
                this.finish(treatFile(file, this.maxSize, this.upload, this.allowOffline, this.mimetypes)),
            );
        }
    }

    private async finish(choice: Promise<UploadHandlerResult>): Promise<void> {
        const { maxSize, upload, allowOffline, mimetypes } = this;

        CoreFileUploaderHelper.fileUploaded(
            await CoreFileUploaderHelper.treatChoice(await choice, maxSize, upload, allowOffline, mimetypes),
        );
    }
}
