/*
 * Gives feedback of the type editpdf the same treatment as the teacher's files: it changes only
 * name and type, and inherits the component and the listing of files.
 */
import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModAssignFeedbackFileHandlerService } from '../file/handler';

/** The student's document, with the teacher's notes in it. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignFeedbackEditPdfHandlerService extends AddonModAssignFeedbackFileHandlerService {
    override name = 'AddonModAssignFeedbackEditPdf';
    override type = 'editpdf';
}

export const AddonModAssignFeedbackEditPdfHandler = makeSingleton(AddonModAssignFeedbackEditPdfHandlerService);
