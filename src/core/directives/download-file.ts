/*
 * Turns a click on the host element into downloading and opening the file that is bound to it. The
 * file is read when the click comes, so a later binding counts; open() then runs within runAction.
 */
import { Directive, ElementRef, inject, Input, type OnInit } from '@angular/core';
import { CoreFileHelper, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreDomUtils } from '@core/services/utils/dom';
import { runAction } from './action';

/** Opens a file of the site on a click, after downloading it where that is needed. */
@Directive({ selector: '[core-download-file]' })
export class CoreDownloadFileDirective implements OnInit {
    @Input('core-download-file') file?: RemoteFileInfo;
    @Input() component?: string;
    @Input() componentId?: string | number;

    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngOnInit(): void {
        this.element.addEventListener('click', event => {
            const { file } = this;
            // Returning before preventDefault leaves the click to the element's own behaviour and
            // to outer listeners while no file is bound.
            if (!file) {
                return;
            }

            event.preventDefault();
            event.stopPropagation();
            void runAction(this.element, event, () => this.open(file));
        });
    }

    private async open(file: RemoteFileInfo): Promise<void> {
        await CoreDomUtils.tryWhileLoading(
            () => CoreFileHelper.downloadAndOpenFile(file, this.component, this.componentId),
            'core.errordownloading',
        );
    }
}
