/*
 * Records once that an item without an answer was shown, by means of a hidden field that is sent
 * along with the page.
 */
import type { Behaviour } from '../behaviours';
import { getLastStep, isFinished } from '../slot';

/** Nothing to answer: the site notes that it was seen. */
export const informationItem: Behaviour = {
    fields: { '-seen': /1/ },
    render: (slot, prefix) =>
        getLastStep(slot).response['-seen'] || isFinished(slot)
            ? ''
            : `<input type="hidden" name="${prefix}-seen" value="1">`,
    process(slot, _response, extra) {
        const last = getLastStep(slot);

        // Once `-seen` is stored, sending it again adds no step.
        return '-seen' in extra && !last.response['-seen'] && !isFinished(slot)
            ? { response: extra, state: 'complete', fraction: null }
            : undefined;
    },
    finish: slot => ({ ...getLastStep(slot), state: 'finished' }),
};
