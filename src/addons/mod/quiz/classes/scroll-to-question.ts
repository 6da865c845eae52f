import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import { nextTick } from '@core/utils/timing';

/** Scrolls a screen to one of its questions, once all of them are drawn. */
export async function scrollToQuestion(screen: HTMLElement, slot: number): Promise<void> {
    await nextTick();
    await CoreDirectivesRegistry.waitDirectivesReady(screen, 'core-question');
    await CoreDom.scrollToElement(screen, `#addon-mod_quiz-question-${slot}`);
}
