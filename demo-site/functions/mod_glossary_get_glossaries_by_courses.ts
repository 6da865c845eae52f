/*
 * Lists the glossaries of the requested courses with their display and rating settings. The shared
 * instances function gets the rows, the key of the list, the extra fields and a mapper that fills
 * those fields for one glossary.
 */
import { GLOSSARY_BROWSE_MODES } from '../../src/core/site-protocol/glossary';
import { RATING_AGGREGATES } from '../../src/core/site-protocol/rating';
import { glossaries } from '../content/activities/glossary';
import { defineInstancesFunction } from '../kit/instances-function';
import { int, list, text } from '../kit/types';

/**
 * Optional flags become 0 or 1, so a missing allowcomments gives 0. needsApproval is turned round:
 * when missing, defaultapproval is 1. The value of rated serves as the scale and also switches
 * assessed on; without it both are 0.
 */
export default defineInstancesFunction(
    glossaries,
    'glossaries',
    {
        allowduplicatedentries: int(),
        displayformat: text(),
        mainglossary: int(),
        showspecial: int(),
        showalphabet: int(),
        showall: int(),
        allowcomments: int(),
        allowprintview: int(),
        usedynalink: int(),
        defaultapproval: int(),
        globalglossary: int(),
        entbypage: int(),
        editalways: int(),
        assessed: int(),
        scale: int(),
        browsemodes: list(text()),
        canaddentry: int().optional(),
    },
    glossary => ({
        allowduplicatedentries: Number(!!glossary.allowduplicates),
        displayformat: glossary.displayformat ?? 'dictionary',
        ...{ mainglossary: 0, showspecial: 1, showalphabet: 1, showall: 1 },
        allowcomments: Number(!!glossary.allowcomments),
        allowprintview: 1,
        usedynalink: Number(!!glossary.usedynalink),
        defaultapproval: Number(!glossary.needsApproval),
        ...{ globalglossary: 0, entbypage: 10, editalways: 0 },
        assessed: glossary.rated ? RATING_AGGREGATES.AVERAGE : 0,
        scale: glossary.rated ?? 0,
        browsemodes: [...(glossary.browsemodes ?? GLOSSARY_BROWSE_MODES)],
        canaddentry: 1,
    }),
);
