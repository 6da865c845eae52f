/*
 * Runs beside the pages of a package and offers them the SCORM 1.2 object named API, whose calls
 * all go to one data model. What the model gives out is either saved or only posted to the player,
 * and the model is flushed or ended when the app is hidden or the part closes.
 */
import type { FrameProgram } from '@core/native/folder-frames';
import { AddonModScormDataModel12, ENDING, type ScoRuntimeData } from './classes/data-model-12';

/** The object by which the pages of a learning package tell how far their reader is. */
export default (({ data, save, post, onMessage }) => {
    // Without isKept nothing is stored, but the player still hears of it and can lead on to the
    // next part.
    const model = new AddonModScormDataModel12(data, tracks => (data.isKept ? save(tracks) : post(tracks)));
    onMessage(message => {
        // The player posts this just before it closes the frame.
        if (message === ENDING) {
            model.end();
        }
    });
    // Phones end apps that nobody looks at.
    document.addEventListener('visibilitychange', () => model.flush());

    return {
        API: {
            // Arrow functions keep the model as the receiver, even if a page takes a function out
            // of the object and calls it alone.
            LMSInitialize: (parameter: unknown) => model.LMSInitialize(parameter),
            LMSFinish: (parameter: unknown) => model.LMSFinish(parameter),
            LMSGetValue: (element: unknown) => model.LMSGetValue(element),
            LMSSetValue: (element: unknown, value: unknown) => model.LMSSetValue(element, value),
            LMSCommit: (parameter: unknown) => model.LMSCommit(parameter),
            LMSGetLastError: () => model.LMSGetLastError(),
            LMSGetErrorString: (code: unknown) => model.LMSGetErrorString(code),
            LMSGetDiagnostic: (code: unknown) => model.LMSGetDiagnostic(code),
        },
    };
}) satisfies FrameProgram<ScoRuntimeData>;
