import { type AfterViewChecked, Directive, ElementRef, inject, Input } from '@angular/core';
import { Translate } from '@core/singletons/translate';

/**
 * Translates an element's text in a plug-in's template. The key is either the attribute's value or the element's own text:
 *
 *     <p translate>core.back</p>
 *     <p [translate]="key" [translateParams]="{ $a: name }"></p>
 *
 * The translation library has such a directive too, but the bundler would put it into the first page's script.
 */
@Directive({ selector: '[translate]' })
export class CoreTranslateDirective implements AfterViewChecked {
    @Input() translate?: string;
    @Input() translateParams?: Record<string, unknown>;

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly translated = new WeakMap<Text, { source: string; text: string }>();
    private shownText?: string;

    ngAfterViewChecked(): void {
        const { element, translate: key } = this;

        if (!key) {
            [...element.childNodes].filter(node => node instanceof Text).forEach(node => this.translateNode(node));
        } else if (key !== 'yes' && key !== 'no') {
            // "yes" and "no" are the values of HTML's own attribute of the same name.
            const text = Translate.instant(key, this.translateParams);
            if (text !== this.shownText) {
                element.textContent = this.shownText = text;
            }
        }
    }

    private translateNode(node: Text): void {
        const last = this.translated.get(node);
        // An interpolation may have replaced the last translation with a new key.
        const source = last?.text === node.data ? last.source : node.data;
        const key = source.trim();
        const text = key ? source.replace(key, () => Translate.instant(key, this.translateParams)) : source;

        this.translated.set(node, { source, text });
        if (node.data !== text) {
            node.data = text;
        }
    }
}
