import { Translate } from '@core/singletons/translate';
import type { ScormAttemptUserData, ScormSco, ScormTocEntry, ScormValues } from '../types';
import { evalPrerequisites } from './prerequisites';

/** The icons of what can be said of a part. */
const STATUS_TO_ICON: Record<string, string> = {
    asset: 'fas-file-lines',
    browsed: 'fas-eye',
    completed: 'fas-circle-check',
    failed: 'fas-circle-xmark',
    incomplete: 'fas-circle-half-stroke',
    notattempted: 'far-circle',
    passed: 'fas-circle-check',
    suspend: 'fas-circle-pause',
};

export const VALID_STATUSES = ['notattempted', 'passed', 'completed', 'failed', 'incomplete', 'browsed'];

/** Whether there is still something to do. Who has failed is at the end, too. */
export function isStatusIncomplete(status: string): boolean {
    return !['passed', 'completed', 'failed'].includes(status);
}

/** Whether the package wants an entry to be left out of its table of contents. */
function isHidden({ isvisible }: ScormValues = {}): boolean {
    return isvisible !== undefined && (!isvisible || isvisible === 'false');
}

/** Whether a part can be opened at all: the others are headings, or hidden. */
export function isVisiblePart({ launch }: ScormSco, values?: ScormValues): boolean {
    return !!launch && !isHidden(values);
}

export function getStatus({ status }: ScormValues = {}): string {
    return String(status || 'notattempted').replace(/\s/g, '');
}

/** Whether a visible part of the package is still to be done. */
export function isIncomplete(scos: ScormSco[], userData: ScormAttemptUserData): boolean {
    return scos.some(
        sco =>
            isVisiblePart(sco, userData[sco.id]?.userdata) && isStatusIncomplete(getStatus(userData[sco.id]?.userdata)),
    );
}

/**
 * The table of contents in the order of reading, with what is done in an attempt.
 *
 * @param isPreview Whether parts that were only looked through open those that follow.
 */
export function createToc(
    scos: ScormSco[],
    userData: ScormAttemptUserData,
    organization: string,
    isPreview = false,
): ScormTocEntry[] {
    const isUnfinished = isIncomplete(scos, userData);
    const known = new Set(scos.map(({ identifier }) => identifier));
    const findStatus = (identifier: string): string | undefined => {
        const sco = scos.find(candidate => candidate.identifier === identifier);
        const statuses = (!sco ? [] : sco.launch ? [sco] : findPartsBelow(sco, scos, userData))
            .map(({ id }) => getStatus(userData[id]?.userdata))
            .map(status => (isPreview && status === 'browsed' ? 'completed' : status));

        return combineStatuses(statuses);
    };

    const readChildren = (parent: string, level: number): ScormTocEntry[] =>
        scos
            .filter(
                sco =>
                    sco.organization === organization &&
                    // Those whose heading is missing come first in line.
                    (sco.parent === parent || (!level && !known.has(sco.parent))),
            )
            .flatMap(sco => {
                const values = userData[sco.id]?.userdata ?? {};
                const isVisible = isVisiblePart(sco, values);
                const entry = {
                    ...sco,
                    level,
                    isOpen: isVisible && evalPrerequisites(String(values.prerequisites ?? ''), findStatus),
                    status: getStatus(values),
                    icon: describeStatus(sco, values, isVisible, isUnfinished),
                };

                const own = isHidden(values) ? [] : [entry];

                return [...own, ...(sco.identifier === parent ? [] : readChildren(sco.identifier, level + own.length))];
            });

    return readChildren(organization, 0);
}

/** The first part that can be opened. Who wants to get on finds the first that isn't done. */
export function getFirstSco(toc: ScormTocEntry[], onlyIncomplete: boolean): ScormTocEntry | undefined {
    const open = toc.filter(({ isOpen }) => isOpen);

    return (onlyIncomplete && open.find(({ status }) => isStatusIncomplete(status))) || open[0];
}

/** The neighbour that can be opened. @param step 1 for the next one, -1 for the one before. */
export function getNeighbour(toc: ScormTocEntry[], scoId: number, step: 1 | -1): ScormTocEntry | undefined {
    const index = toc.findIndex(({ id }) => id === scoId);

    return step > 0
        ? toc.slice(index + 1).find(({ isOpen }) => isOpen)
        : toc.slice(0, Math.max(index, 0)).findLast(({ isOpen }) => isOpen);
}

/** The visible parts below a heading, at any depth. */
function findPartsBelow(heading: ScormSco, scos: ScormSco[], userData: ScormAttemptUserData): ScormSco[] {
    // A set visits what is added during the loop, and visits it once even if a faulty manifest has a cycle.
    const found = new Set([heading]);
    for (const { identifier } of found) {
        scos.filter(({ parent }) => parent === identifier).forEach(child => found.add(child));
    }

    return [...found].filter(sco => isVisiblePart(sco, userData[sco.id]?.userdata));
}

/** The status of several parts together. Nothing when there are no parts. */
function combineStatuses(statuses: string[]): string | undefined {
    if (new Set(statuses).size <= 1) {
        return statuses[0];
    }
    if (statuses.some(isStatusIncomplete)) {
        return 'incomplete';
    }

    return statuses.includes('failed') ? 'failed' : 'completed';
}

function describeStatus(
    { scormtype }: ScormSco,
    values: ScormValues,
    isVisible: boolean,
    isUnfinished: boolean,
): ScormTocEntry['icon'] {
    const status = getStatus(values);
    const isSuspended =
        isVisible &&
        VALID_STATUSES.includes(status) &&
        (isUnfinished || isStatusIncomplete(status)) &&
        values[String(values.exitvar || 'cmi.core.exit')] === 'suspend';
    const isKnown = isVisible && VALID_STATUSES.includes(status);
    const name = isVisible && scormtype === 'asset' ? 'asset' : isKnown ? status : 'notattempted';
    const text = name === 'asset' ? (isStatusIncomplete(status) ? 'notattempted' : 'assetlaunched') : name;
    const description = Translate.instant(`addon.mod_scorm.${text}`);

    return {
        icon: STATUS_TO_ICON[isSuspended ? 'suspend' : name],
        // Many packages leave a part so that its reader can go on there, also at its end.
        description: isSuspended ? `${description} - ${Translate.instant('addon.mod_scorm.suspended')}` : description,
    };
}
