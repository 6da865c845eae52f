import { QUIZ_PAGE_BREAK } from '@core/site-protocol/quiz';

/** The numbers of an attempt's pages. */
export function getPagesFromLayout(layout?: string): number[] {
    const breaks = (layout ?? '').split(',').filter(element => element === QUIZ_PAGE_BREAK);

    return breaks.map((_, page) => page);
}

/** The numbers of the pages that have any of the questions. */
export function getPagesFromLayoutAndQuestions(layout: string, questions: Record<number, unknown>): number[] {
    const pages = new Set<number>();
    let page = 0;

    for (const element of layout.split(',')) {
        const slot = Number(element);

        if (slot === 0) {
            page++;
        } else if (slot in questions) {
            pages.add(page);
        }
    }

    return [...pages];
}
