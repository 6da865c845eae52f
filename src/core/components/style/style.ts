import { Component, ElementRef, inject, Input, type OnChanges } from '@angular/core';
import { prefixCSS } from './prefix-css';

/**
 * Adds style rules to the page, as long as it is there itself:
 *
 *     <core-style [css]="rules" prefix=".my-block" />
 */
@Component({ selector: 'core-style', template: '' })
export class CoreStyleComponent implements OnChanges {
    @Input() css = '';

    /** A selector that confines the rules to one part of the page. */
    @Input() prefix = '';

    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngOnChanges(): void {
        const style = document.createElement('style');
        style.append(this.prefixCSS(this.css, this.prefix));
        this.element.replaceChildren(style);
    }

    protected prefixCSS(css: string, prefix: string): string {
        return prefixCSS(css, prefix);
    }
}
