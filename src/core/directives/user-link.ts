/*
 * Listens for clicks on its element and navigates to the user's page, with the course as an
 * optional parameter.
 */
import { Directive, ElementRef, inject, Input, type OnInit } from '@angular/core';
import { CoreNavigator } from '@core/services/navigator';
import { runAction } from './action';

/** Opens the profile of the user that an element stands for. */
@Directive({ selector: '[core-user-link]' })
export class CoreUserLinkDirective implements OnInit {
    @Input() userId?: number;
    @Input() courseId?: number;

    protected readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngOnInit(): void {
        this.element.addEventListener('click', event => {
            // Without a user, or if another handler has prevented the default, the click passes on
            // untouched.
            if (event.defaultPrevented || !this.userId) {
                return;
            }

            event.preventDefault();
            // Keeps a clickable parent from reacting to the same click.
            event.stopPropagation();
            void runAction(this.element, event, () =>
                CoreNavigator.navigateToSitePath('user', {
                    params: { userId: this.userId, ...(this.courseId ? { courseId: this.courseId } : undefined) },
                }),
            );
        });
    }
}
