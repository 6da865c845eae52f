import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreUtils } from '@core/services/utils/utils';
import { Translate } from '@core/singletons/translate';
import { FEEDBACK_TOO_FEW_RESPONSES } from '@core/site-protocol/feedback';
import { getSubtype } from './pages';
import type { FeedbackAnalysis, FeedbackItem } from './types';

/** A question with what people have answered. */
export interface FeedbackAnalysisItem extends Omit<FeedbackItem, 'rawValue'> {
    /** Its place among all questions, from 1. */
    num: number;
    templateName?: 'chart' | 'list' | 'numeric';

    /** The answers in words. */
    data: string[];

    /** Of numbers, and of rated choices. */
    average?: string;

    /** For the chart of the choices. */
    labels?: string[];
    chartData?: number[];
    chartType?: 'bar' | 'doughnut';
}

interface ChoiceResult {
    answertext?: string;
    answercount: number | string;

    /** The choice's share of the answers, from 0 to 1. */
    quotient: number | string;

    /** The weight of a rated choice, and what it adds to the average. */
    value?: number | string;
    avg?: number | string;
}

/** Prepares an analysis for the screen. Questions that nobody has answered are left out. */
export async function readAnalysis({ itemsdata }: FeedbackAnalysis): Promise<FeedbackAnalysisItem[]> {
    const items = await Promise.all(
        itemsdata.map(({ item, data }, index) => parseAnalysisInfo({ ...item, data, num: index + 1 })),
    );

    return items.filter(({ data }) => data.length);
}

/** Why the site shows nothing of a group, if it does so on purpose. */
export function findAnalysisWarning({ warnings = [] }: FeedbackAnalysis): string | undefined {
    return warnings.find(({ warningcode }) => warningcode === FEEDBACK_TOO_FEW_RESPONSES)?.message;
}

async function parseAnalysisInfo(item: FeedbackAnalysisItem): Promise<FeedbackAnalysisItem> {
    switch (item.typ) {
        case 'numeric':
            return {
                ...item,
                templateName: 'numeric',
                average: format(sum(item.data) / (item.data.length || 1)),
            };
        case 'info':
            return {
                ...item,
                templateName: 'list',
                data: parseAll<{ show?: string }>(item.data).flatMap(({ show }) => show || []),
            };
        case 'textfield':
        case 'textarea':
            return { ...item, templateName: 'list' };
        case 'multichoice':
        case 'multichoicerated':
            return parseChoices(item);
        default:
            return item;
    }
}

async function parseChoices(item: FeedbackAnalysisItem): Promise<FeedbackAnalysisItem> {
    const choices = parseAll<ChoiceResult>(item.data).filter(({ answertext }) => answertext !== undefined);
    const chartData = choices.map(({ answercount }) => Number(answercount));
    const hasAnswers = chartData.some(count => count > 0);

    return {
        ...item,
        chartData,
        templateName: 'chart',
        labels: await Promise.all(choices.map(getLabel)),
        average: item.typ === 'multichoicerated' ? format(sum(choices.map(({ avg }) => avg ?? 0))) : undefined,
        // Shares of several choices don't make a whole, and nothing has none.
        chartType: getSubtype(item as FeedbackItem) !== 'c' && hasAnswers ? 'doughnut' : 'bar',
    };
}

/** Such as "(3) Good (50.00%)". */
async function getLabel({ value, answertext, quotient }: ChoiceResult): Promise<string> {
    const weight = value === undefined || value === '' ? '' : `(${value}) `;
    const share = (Number(quotient) * 100).toFixed(2);
    const shownShare = Translate.instant('core.percentagenumber', { $a: CoreUtils.formatFloat(share) });

    return weight + (await getPlainName(answertext)) + (Number(share) > 0 ? ` (${shownShare})` : '');
}

/** One text that can't be read takes nothing from the others. */
function parseAll<Entry>(texts: string[]): Entry[] {
    return texts
        .map(text => CoreTextUtils.parseJSON<Entry | null>(text, null))
        .filter((entry): entry is Entry => !!entry && typeof entry === 'object');
}

const sum = (numbers: (number | string)[]): number => numbers.reduce<number>((all, number) => all + Number(number), 0);

const format = (value: number): string => CoreUtils.formatFloat(value.toFixed(2));
