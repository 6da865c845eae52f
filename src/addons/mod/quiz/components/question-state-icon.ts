/**
 * Turns the state class of a question into the name of an icon by a plain lookup.
 */
const ICONS: Record<string, string> = {
    'core-question-answersaved': 'fas-circle',
    'core-question-correct': 'fas-check',
    'core-question-incompleteanswer': 'fas-circle-half-stroke',
    'core-question-incorrect': 'fas-xmark',
    'core-question-notanswered': 'fas-ban',
    'core-question-notyetanswered': 'far-circle',
    'core-question-partiallycorrect': 'fas-square-check',
    'core-question-requiresgrading': 'fas-clock',
    'core-question-unknown': 'fas-circle-question',
};

/** Tells the state of a question without colour. Descriptions have none. */
export function getQuestionStateIcon(stateClass?: string): string | undefined {
    // An empty class comes back as it is and a class outside the table gives undefined, so neither
    // has an icon.
    return stateClass && ICONS[stateClass];
}
