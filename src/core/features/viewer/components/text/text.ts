import { Component, Input } from '@angular/core';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreDownloadFileDirective } from '@core/directives/download-file';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import type { ViewTextOptions } from '@core/services/utils/text';
import { CoreUtils } from '@core/services/utils/utils';
import { ModalController } from '@core/singletons/ionic';
import type { SiteHtmlKind } from '@core/utils/clean-html';

/** Shows a text in full, with its files. `CoreTextUtils.viewText` opens it. */
@Component({
    selector: 'page-core-viewer-text',
    imports: [CoreDownloadFileDirective, CoreFormatTextDirective, LIST_PARTS, PAGE_PARTS],
    templateUrl: './text.html',
})
export class CoreViewerTextComponent implements ViewTextOptions {
    @Input() title = '';
    @Input() content?: string;
    @Input() component?: string;
    @Input() componentId?: string | number;
    @Input() files?: RemoteFileInfo[];
    @Input() filter?: boolean;
    @Input() contextLevel?: string;
    @Input() instanceId?: number;
    @Input() courseId?: number;
    @Input() kind?: SiteHtmlKind;
    @Input() displayCopyButton = false;

    async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }

    async copyText(): Promise<void> {
        await CoreUtils.copyToClipboard(this.content ?? '');
    }

    protected getIcon(file: RemoteFileInfo): string {
        return CoreMimetypeUtils.getFileIcon(file.filename ?? '');
    }
}
