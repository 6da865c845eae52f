/*
 * Hands its result back through the modal's dismissal: a page id when a page is picked, no data
 * when the panel is just closed. It doesn't navigate itself, so acting on the id is up to the
 * opener.
 */
import { Component, ElementRef, inject, Input, type OnInit } from '@angular/core';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreDom } from '@core/singletons/dom';
import { ModalController } from '@core/singletons/ionic';
import { LESSON_COMPONENT } from '../../component';
import type { LessonRecord } from '../../services/types';

/** The panel with the pages of a lesson. Closes with the one to go to. */
@Component({
    selector: 'page-addon-mod-lesson-menu-modal',
    imports: [CoreFileComponent, CoreFormatTextDirective, LIST_PARTS, PAGE_PARTS],
    templateUrl: './menu-modal.html',
})
export class AddonModLessonMenuModalPage implements OnInit {
    @Input() lesson!: LessonRecord;
    @Input() pages: { id: number; title: string }[] = [];
    @Input() currentPage?: number;

    protected readonly component = LESSON_COMPONENT;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngOnInit(): void {
        // Not awaited, so initialisation doesn't wait for the scroll. The entry is found by its
        // aria-current attribute, which the template has to set on the current page.
        void CoreDom.scrollToElement(this.element, '[aria-current]', { duration: 0, addYAxis: -100 });
    }

    protected async loadPage(pageId: number): Promise<void> {
        await ModalController.dismiss(pageId);
    }

    protected async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }
}
