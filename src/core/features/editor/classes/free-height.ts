/*
 * Takes the padding and the heights of the page's elements from the visible height of the scroll
 * element. Those elements are children of its shadow host, and fixed or loading ones don't count.
 */
import type { IonContent } from '@ionic/angular/ion-content';

/** Returns the unused height below a page's content, in pixels. It is negative if the content overflows. */
export async function getFreeHeight(content: IonContent | null): Promise<number> {
    const scrollElement = await content?.getScrollElement();
    const host = (scrollElement?.getRootNode() as Partial<ShadowRoot> | undefined)?.host;
    if (!scrollElement || !host) {
        return 0;
    }

    const { paddingTop, paddingBottom } = getComputedStyle(scrollElement);

    return scrollElement.clientHeight - parseFloat(paddingTop) - parseFloat(paddingBottom) - getChildrenHeight(host);
}

function getChildrenHeight(parent: Element): number {
    const children = ([...parent.children] as HTMLElement[]).filter(
        child => child.slot !== 'fixed' && !child.matches('.core-loading-container'),
    );
    const height = children.reduce((sum, child) => {
        const { marginTop, marginBottom } = getComputedStyle(child);

        return sum + (child.offsetHeight ? child.offsetHeight + parseFloat(marginTop) + parseFloat(marginBottom) : 0);
    }, 0);

    // A total of 0 can mean that the first child is a wrapper without a box of its own, so its
    // children are measured instead.
    return height || !children[0]?.children.length ? height : getChildrenHeight(children[0]);
}
