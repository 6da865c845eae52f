/*
 * Cuts the scripts out of a question's HTML, keeps their code in `scriptsCode` and reads the
 * arguments of the calls that start the question. Each run resets its results first, so a second
 * run on the same record finds no scripts left and loses what the first one read.
 */
import { CoreTextUtils } from '@core/services/utils/text';
import type { AttemptQuestion } from '../types';

/**
 * Lazy, so that each script ends at its own closing tag.
 */
const SCRIPT = /<script\b[^>]*>.*?<\/script>/gis;

/** Formulas, in a paragraph of their own too. What draws them needs them in the text. */
const FORMULA = /^<script\b[^>]*\btype\s*=\s*["']?math\/tex/i;

export function extractQuestionScripts(question: AttemptQuestion, usageId?: number): void {
    question.scriptsCode = '';
    question.initObjects = undefined;
    question.amdArgs = undefined;

    question.html = (question.html ?? '').replace(SCRIPT, script => {
        if (FORMULA.test(script)) {
            return script;
        }

        question.scriptsCode += script;
        readScript(question, script, usageId);

        return '';
    });
}

/** Takes what the script would start the question with. */
function readScript(question: AttemptQuestion, script: string, usageId?: number): void {
    const type = CoreTextUtils.escapeForRegex(question.type);

    const initCalls = [...script.matchAll(new RegExp(`Q\\.qtype_${type}\\.init_question\\((.*?\\})\\);`, 'g'))];
    // The last call in a script counts. The match ends at the first "});" and can't span lines.
    const initObject = initCalls.at(-1)?.[1];
    if (initObject !== undefined) {
        question.initObjects = CoreTextUtils.parseJSON<AttemptQuestion['initObjects']>(initObject, null);
    }

    // With slot 3 and usage 45, both "q3" and "question-45-3" are accepted.
    const ids = ['q', ...(usageId === undefined ? [] : [`question-${usageId}-`])].join('|');
    const amdCall = new RegExp(
        `require\\(\\[["']qtype_${type}/question["']\\],[^f]*function\\(amd\\)[^{]*\\{[^a]*amd\\.init\\(` +
            `["']((?:${ids})${question.slot})["'](.*?)\\);`,
    ).exec(script);
    if (amdCall) {
        const [, id, others] = amdCall;
        // `others` begins with its comma: 'q3', true becomes ["q3", true], with the double quotes
        // that JSON needs.
        question.amdArgs = CoreTextUtils.parseJSON<AttemptQuestion['amdArgs']>(`["${id}"${others}]`, null);
    }
}
