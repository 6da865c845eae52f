/*
 * Reuses the whole multichoice handler under another name and type. By the time the app has the
 * question, it is a plain choice, so no calculation takes place here.
 */
import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonQtypeMultichoiceHandlerService } from '../../../multichoice/services/handlers/multichoice';

/** A choice among results that the site has calculated. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeCalculatedMultiHandlerService extends AddonQtypeMultichoiceHandlerService {
    override name = 'AddonQtypeCalculatedMulti';
    override type = 'qtype_calculatedmulti';
}

export const AddonQtypeCalculatedMultiHandler = makeSingleton(AddonQtypeCalculatedMultiHandlerService);
