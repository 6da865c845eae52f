/*
 * Slides a panel in from the edge where a line of text ends, and out again, while the backdrop
 * fades with it. Both directions get their root and duration from one helper and the off-screen
 * position from another.
 */
import { type Animation, createAnimation } from '@ionic/core/components';

const DURATION = 300;

/** Brings a panel in from the side where reading ends. */
export function CoreModalLateralTransitionEnter(element: HTMLElement): Animation {
    return createPanelAnimation(element)
        .easing('cubic-bezier(0.2, 0, 0, 1)')
        .addAnimation([
            createAnimation()
                .addElement(findPart(element, '.modal-wrapper'))
                .fromTo('transform', getClosedPosition(), 'translateX(0)')
                .beforeStyles({ opacity: '1' }),
            createAnimation()
                .addElement(findPart(element, 'ion-backdrop'))
                .fromTo('opacity', '0.01', 'var(--backdrop-opacity)'),
        ]);
}

export function CoreModalLateralTransitionLeave(element: HTMLElement): Animation {
    return createPanelAnimation(element)
        .easing('cubic-bezier(0.4, 0, 1, 1)')
        .addAnimation([
            createAnimation()
                .addElement(findPart(element, '.modal-wrapper'))
                .fromTo('transform', 'translateX(0)', getClosedPosition()),
            createAnimation()
                .addElement(findPart(element, 'ion-backdrop'))
                .fromTo('opacity', 'var(--backdrop-opacity)', '0'),
        ]);
}

function createPanelAnimation(element: HTMLElement): Animation {
    // A duration of 0 still applies the end positions, so the panel appears or goes without
    // visible movement.
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;

    return createAnimation()
        .addElement(element)
        .duration(isCalm ? 0 : DURATION);
}

function getClosedPosition(): string {
    return document.dir === 'rtl' ? 'translateX(-100%)' : 'translateX(100%)';
}

/**
 * Looks in the shadow root if there is one. If the part is missing, the element itself is animated
 * instead, so `addElement` gets a target in any case.
 */
function findPart(element: HTMLElement, selector: string): Element {
    return (element.shadowRoot ?? element).querySelector(selector) ?? element;
}
