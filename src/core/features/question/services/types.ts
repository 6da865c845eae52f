import type { RemoteFileInfo } from '@core/services/file-helper';

/** Answers by the names of their fields: with the prefix of each question, or those of one question without it. */
export type QuestionAnswersMap = Record<string, string | number | boolean>;

/** One question of an attempt. */
export interface AttemptQuestion {
    // What the site sends.

    /** Names the question within its attempt. */
    slot: number;

    /** The type's name without prefix: "essay". */
    type: string;

    /** The page of the attempt, from 0. */
    page: number;

    /** The question with the fields of the answer, as the site shows it. */
    html: string;
    sequencecheck?: number;
    lastactiontime?: number;

    /** See `QUESTION_STATES`. */
    state?: string;

    /** What the state is called. */
    status?: string;
    number?: number;
    questionnumber?: string;
    flagged?: boolean;
    mark?: string;
    maxmark?: number;

    /** An earlier question has to be answered first. */
    blockedbyprevious?: boolean;

    /** In JSON. */
    settings?: string;

    /** Only sites send them that take files from the app. */
    responsefileareas?: { area: string; files?: RemoteFileInfo[] }[];

    // What the app adds.

    /** Null when they can't be read. */
    parsedSettings?: QuestionSettings | null;

    /** Answers that wait on the device, by their names without prefix. */
    localAnswers?: Record<string, string>;

    behaviourButtons?: QuestionBehaviourButton[];
    behaviourCertaintyOptions?: QuestionCertaintyOption[];

    /** The value of the chosen one. */
    behaviourCertaintySelected?: string;
    behaviourSeenInput?: QuestionHiddenInput;

    /** The scripts of the HTML. They never run: the app reads what they are given. */
    scriptsCode?: string;

    /** What the site's script gets to start a question: one record, or a list of arguments. */
    initObjects?: Record<string, unknown> | null;
    amdArgs?: unknown[] | null;

    /** Number, state and mark of the question. */
    infoHtml?: string;
    feedbackHtml?: string;

    /** What a teacher wrote about the answer. */
    commentHtml?: string;

    /** The mark as people read it. */
    readableMark?: string;

    /** Marks the state in lists. */
    stateClass?: string;

    /** The text of the question. */
    text?: string;
}

/** Settings of a question. Each type has its own. */
export type QuestionSettings = Record<string, string | number | null | undefined>;

export interface QuestionStateInfo {
    /** See `QUESTION_STATES`. */
    name: string;

    /** "core.question." followed by it is the key of what the state is called. */
    status: string;

    /** Marks the state in lists. */
    class: string;
}

/** A button with which the site checks an answer, or lets the learner try again. */
export interface QuestionBehaviourButton {
    id: string;
    name: string;
    value: string;
    disabled: boolean;
}

export interface QuestionCertaintyOption {
    id: string;
    name: string;
    value: string;
    text: string;
    disabled: boolean;
}

export interface QuestionHiddenInput {
    name: string;
    value: string;
}

export interface QuestionAttachment {
    filename: string;
    fileurl: string;
}

/** What components add to a question to show it. */
export interface ShownQuestion extends AttemptQuestion {
    /** The field of an answer in words or numbers. */
    input?: QuestionTextInput;

    /** Units to choose from in a list, and whether they stand before the answer. */
    select?: QuestionUnitSelect;
    selectFirst?: boolean;

    /** Options to choose from with buttons: units, or the answers of a choice. */
    options?: QuestionUnitOption[];
    optionsName?: string;
    optionsFirst?: boolean;

    /** The chosen unit. */
    unit?: string;

    /** Of a choice: what to do, in HTML, whether several options can be chosen, and the value of the only one. */
    prompt?: string;
    isMultiple?: boolean;
    singleChoiceModel?: string;

    /** The pairs of a matching question, and whether all of them could be read. */
    rows?: QuestionMatchRow[];
    loaded?: boolean;

    /** Files of an essay, and what a check for copied texts found in the answer and in each file. */
    attachments?: RemoteFileInfo[];
    answerPlagiarism?: string;
    attachmentsPlagiarisms?: (string | undefined)[];
}

export interface QuestionTextInput extends QuestionCorrectness {
    id: string;
    name: string;
    value: string;
    readOnly: boolean;

    /** It stands within the text of the question. */
    isInline: boolean;
}

/** How a mark is shown. All are empty where there is none. */
export interface QuestionCorrectness {
    correctClass: string;
    correctIcon: string;

    /** The name of one of the theme's colours. */
    correctIconColor: string;
}

export interface QuestionUnitSelect {
    id: string;
    name: string;
    disabled: boolean;
    options: QuestionSelectOption[];
    selected: string;

    /** HTML. */
    accessibilityLabel?: string;
}

export interface QuestionSelectOption {
    value: string;

    /** HTML. */
    label: string;
    selected: boolean;
}

export interface QuestionUnitOption {
    id: string;
    class: string;
    name: string;
    value: string;
    checked: boolean;
    disabled: boolean;

    /** Words for units, HTML for the answers of a choice. */
    text: string;

    /** Of the answers of a choice: the mark, and what the site says about it in HTML. */
    correctness?: QuestionCorrectness;
    feedback?: string;
}

export interface QuestionMatchRow {
    /** The id of the list. */
    id: string;
    name: string;
    disabled: boolean;
    options: QuestionSelectOption[];

    /** What to match, in HTML. */
    text: string;

    /** 1 for right, 0 for wrong. */
    isCorrect?: number;
    selected?: string;

    /** HTML. */
    accessibilityLabel?: string;
}
