/*
 * Puts the HTML that the site sends for a block, its content and footer, into a card under an
 * optional title. Nothing is drawn when both content and footer are missing or empty, even if
 * there is a title. The texts are formatted in the context of the block itself, by its own
 * instanceid, while the course id comes from the place where the block stands.
 */
import { Component, type OnInit } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreBlockBaseComponent } from '../../classes/base-block-component';

/** Shows a block as the site draws it. */
@Component({
    selector: 'core-block-pre-rendered',
    imports: [BASIC_PARTS, CoreFormatTextDirective, LIST_PARTS],
    template: `
        @if (block.contents?.content || block.contents?.footer) {
            <ion-card>
                <ion-card-content>
                    @if (title) {
                        <h2>
                            <core-format-text
                                [text]="title | translate"
                                contextLevel="block"
                                [contextInstanceId]="block.instanceid"
                                [courseId]="courseId"
                            />
                        </h2>
                    }
                    <core-format-text
                        [text]="block.contents?.content"
                        contextLevel="block"
                        [contextInstanceId]="block.instanceid"
                        [courseId]="courseId"
                    />
                    @if (block.contents?.footer) {
                        <core-format-text
                            class="core-block-footer"
                            [text]="block.contents?.footer"
                            contextLevel="block"
                            [contextInstanceId]="block.instanceid"
                            [courseId]="courseId"
                        />
                    }
                </ion-card-content>
            </ion-card>
        }
    `,
    styles: `
        h2 {
            margin: 0 0 var(--core-space-1);
            font-size: var(--core-text-lg);
            font-weight: var(--core-weight-bold);
        }

        .core-block-footer {
            display: block;
            margin-top: var(--core-space-1);
            font-size: var(--core-text-sm);
            color: var(--core-text-soft);
        }
    `,
})
export class CoreBlockPreRenderedComponent extends CoreBlockBaseComponent implements OnInit {
    /**
     * Stays undefined for blocks outside a course.
     */
    courseId?: number;

    constructor() {
        super('CoreBlockPreRenderedComponent');
    }

    /**
     * Sets the course id before the first await, so the template has it on its first pass. With
     * contextLevel "course" and instanceId 2 it is 2; with another level, 2 is not a course and
     * the id is undefined. It is worked out once: later changes of the inputs don't alter it.
     */
    override async ngOnInit(): Promise<void> {
        this.courseId = this.contextLevel === 'course' ? this.instanceId : undefined;
        await super.ngOnInit();
    }
}
