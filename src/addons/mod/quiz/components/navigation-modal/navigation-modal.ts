import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, inject, Input, type OnInit } from '@angular/core';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import type { AttemptQuestion } from '@core/features/question/services/types';
import { QUIZ_ALL_PAGES } from '@core/site-protocol/quiz';
import { CoreDom } from '@core/singletons/dom';
import { ModalController } from '@core/singletons/ionic';
import { getQuestionStateIcon } from '../question-state-icon';

/** What the learner has chosen: a page, and a question on it. */
export interface QuizNavigationChoice {
    page: number;
    slot?: number;
}

interface ListedPage {
    /** 0 for a list without pages. */
    number: number;
    questions: AttemptQuestion[];
}

/** The panel with all questions of an attempt. Closes with the one to go to. */
@Component({
    selector: 'addon-mod-quiz-navigation-modal',
    imports: [LIST_PARTS, NgTemplateOutlet, PAGE_PARTS],
    templateUrl: './navigation-modal.html',
    styleUrl: './navigation-modal.scss',
})
export class AddonModQuizNavigationModalComponent implements OnInit {
    @Input() navigation: AttemptQuestion[] = [];
    @Input() summaryShown = false;
    @Input() currentPage = 0;
    @Input() isReview = false;

    /** False when the quiz only goes forwards. */
    @Input() canJump = true;

    protected pages: ListedPage[] = [];
    protected readonly getIcon = getQuestionStateIcon;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngOnInit(): void {
        this.pages = listPages(this.navigation);
        void CoreDom.scrollToElement(this.element, '[aria-current]', { duration: 0, addYAxis: -100 });
    }

    /** The page -1 is the summary. */
    protected async loadPage(page: number, slot?: number): Promise<void> {
        const choice: QuizNavigationChoice = { page, slot };

        await ModalController.dismiss(choice);
    }

    protected async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }

    protected isCurrent({ page }: AttemptQuestion): boolean {
        // On the only page there is nothing to tell.
        const hasPages = this.navigation.some(question => question.page !== page);

        return hasPages && !this.summaryShown && this.currentPage !== QUIZ_ALL_PAGES && page === this.currentPage;
    }
}

/** Pages with a question each need no headings. */
function listPages(questions: AttemptQuestion[]): ListedPage[] {
    const pages = new Map<number, AttemptQuestion[]>();

    for (const question of questions) {
        pages.set(question.page, [...(pages.get(question.page) ?? []), question]);
    }

    return pages.size > 1 && pages.size < questions.length
        ? [...pages].map(([page, onPage]) => ({ number: page + 1, questions: onPage }))
        : [{ number: 0, questions }];
}
