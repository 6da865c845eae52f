import { type Animation, createAnimation, type TransitionOptions } from '@ionic/core/components';

const DURATION = 280;
const EASING = 'cubic-bezier(0.2, 0, 0, 1)';

/** Where pages come from and go to, on the side where reading ends. */
const OFFSET = '12%';
const BACK_BUTTON_OFFSET = '100px';
const CENTER = 'translateX(0)';

const BUTTONS = 'ion-buttons, ion-menu-toggle';

/** Two taps within this time, in ms, are one: the second must not press what the first has brought under the finger. */
const DOUBLE_TAP = 300;

let lastTap = -DOUBLE_TAP;
document.addEventListener('pointerdown', ({ timeStamp }) => (lastTap = timeStamp), { capture: true, passive: true });

/** Moves from one page to another: forward, the new page comes from where reading ends; back, it was below. */
export function corePageTransition(_outlet: HTMLElement, options: TransitionOptions): Animation {
    const { enteringEl, leavingEl, direction } = options;
    const isBack = direction === 'back';
    const sign = document.dir === 'rtl' ? '-' : '';
    const away = `translateX(${sign}${OFFSET})`;
    const enteringPage = getIonPageElement(enteringEl);
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    const root = createAnimation()
        .addElement(enteringPage)
        .duration(isCalm ? 0 : (options.duration ?? DURATION))
        .easing(options.easing ?? EASING)
        .beforeRemoveClass('ion-page-invisible');

    const entering = createAnimation().addElement(getContents(enteringPage)).beforeClearStyles(['opacity']);
    if (isBack) {
        entering.fromTo('opacity', 0.8, 1);
    } else {
        entering.fromTo('transform', away, CENTER).fromTo('opacity', 0.01, 1).afterClearStyles(['transform']);
    }
    root.addAnimation(entering);

    for (const toolbar of enteringPage.querySelectorAll<HTMLElement>(':scope > ion-header > ion-toolbar')) {
        root.addAnimation(
            animateToolbar(toolbar, isBack, sign, !!enteringPage.querySelector('ion-header[collapsible]')),
        );
    }

    if (leavingEl) {
        const leaving = createAnimation().addElement(getIonPageElement(leavingEl));

        if (isBack) {
            leaving.fromTo('transform', CENTER, away).fromTo('opacity', 1, 0);
        } else {
            leaving.fromTo('opacity', 1, 0.8);
        }
        root.addAnimation(leaving.afterClearStyles(['opacity', 'transform']));
    }

    // Ionic lets pages take no taps while they move, but people already see what they want to press.
    const taps = setTimeout(
        () => enteringEl.style.removeProperty('pointer-events'),
        lastTap + DOUBLE_TAP - performance.now(),
    );

    return root.onFinish(() => clearTimeout(taps));
}

/** What stands for a page: itself, a page right inside, or at least something that moves. */
export function getIonPageElement(element: HTMLElement): HTMLElement {
    if (element.classList.contains('ion-page')) {
        return element;
    }

    return (
        element.querySelector<HTMLElement>(
            ':scope > .ion-page, :scope > ion-nav, :scope > ion-router-outlet, :scope > ion-tabs',
        ) ?? element
    );
}

function getContents(page: HTMLElement): HTMLElement[] {
    const contents = page.querySelectorAll<HTMLElement>(':scope > ion-content, :scope > ion-footer');

    return contents.length ? [...contents] : [page];
}

function animateToolbar(toolbar: HTMLElement, isBack: boolean, sign: string, isCollapsible: boolean): Animation {
    const from = isBack ? `translateX(${sign ? '' : '-'}${OFFSET})` : `translateX(${sign}${OFFSET})`;
    const backButton = toolbar.querySelector<HTMLElement>('ion-back-button');
    const title = createAnimation().addElement(find(toolbar.querySelector('ion-title')));
    const buttons = createAnimation()
        .addElement([...toolbar.querySelectorAll(BUTTONS)])
        .fromTo('opacity', 0.01, 1);
    const items = createAnimation()
        .addElement([...toolbar.children].filter(child => !child.matches(`ion-title, ${BUTTONS}`)))
        .fromTo('opacity', 0.01, 1)
        .fromTo('transform', from, CENTER);
    const background = createAnimation().addElement(find(toolbar.shadowRoot?.querySelector('.toolbar-background')));
    const back = createAnimation().addElement(find(backButton)).fromTo('opacity', 0.01, 1);
    const group = createAnimation().addElement(toolbar).addAnimation([title, buttons, items, background, back]);

    // A title that folds into the bar moves by itself.
    if (isBack || !isCollapsible) {
        title.fromTo('transform', from, CENTER).fromTo('opacity', 0.01, 1);
    }
    if (!isBack) {
        const text = backButton?.shadowRoot?.querySelector('.button-text');

        background.beforeClearStyles(['opacity', 'transform']).fromTo('opacity', 0.01, 'var(--opacity)');
        if (text) {
            group.addAnimation(
                createAnimation()
                    .addElement(text)
                    .fromTo('transform', `translateX(${sign}${BACK_BUTTON_OFFSET})`, CENTER),
            );
        }
    }

    return group;
}

function find(element: Element | null | undefined): Element[] {
    return element ? [element] : [];
}
