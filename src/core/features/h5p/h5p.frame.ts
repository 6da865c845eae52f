/*
 * Keeps one PlayedContent beside the page, built from the data and the two callbacks that it is
 * given, and pauses it on a PAUSE message; others are ignored.
 */
import type { FrameProgram } from '@core/native/folder-frames';
import { type H5PPlay, PAUSE, PlayedContent } from './classes/played-content';

/** Stands beside the pages of H5P contents. */
export default (({ data, save, post, onMessage }) => {
    const playedContent = new PlayedContent(data, save, post);

    onMessage(message => {
        if (message === PAUSE) {
            playedContent.pause();
        }
    });

    return { playedContent };
}) satisfies FrameProgram<H5PPlay>;
