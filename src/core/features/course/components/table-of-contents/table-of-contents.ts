import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, EventEmitter, inject, Input, type OnInit, Output } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreDom } from '@core/singletons/dom';

export interface TocEntry<Id = unknown> {
    /** Without one it is a heading. */
    id?: Id;
    title: string;

    /** 0 is the outermost. */
    level: number;

    /** What stands before the title, such as "2.1.". */
    mark?: string;

    /** Only teachers see it. */
    isHidden?: boolean;
}

/** Lists chapters, or other parts of something longer, to choose one. */
@Component({
    selector: 'core-course-table-of-contents',
    imports: [BASIC_PARTS, CoreFormatTextDirective, LIST_PARTS, NgTemplateOutlet],
    templateUrl: './table-of-contents.html',
    styleUrl: './table-of-contents.scss',
})
export class CoreCourseTableOfContentsComponent<Id = unknown> implements OnInit {
    @Input() entries: readonly TocEntry<Id>[] = [];

    /** The one that is being read. */
    @Input() selected?: Id;
    @Output() readonly choose = new EventEmitter<Id>();

    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngOnInit(): void {
        if (this.selected !== undefined) {
            void CoreDom.scrollToElement(this.element, '[aria-current]', { duration: 0 });
        }
    }
}
