import type { FrameProgram } from '@core/native/folder-frames';
import { type H5PPlay, PlayedContent } from './classes/played-content';

/** Stands beside the pages of H5P contents. */
export default (({ data, save }) => ({ playedContent: new PlayedContent(data, save) })) satisfies FrameProgram<H5PPlay>;
