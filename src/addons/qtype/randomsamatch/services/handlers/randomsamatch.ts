/*
 * Treats these questions as ordinary matching ones: the component and both judges are inherited,
 * and a different name and type let the delegate tell the two handlers apart.
 */
import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonQtypeMatchHandlerService } from '../../../match/services/handlers/match';

/** Matching, made by the site from short-answer questions. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeRandomSaMatchHandlerService extends AddonQtypeMatchHandlerService {
    override name = 'AddonQtypeRandomSaMatch';
    override type = 'qtype_randomsamatch';
}

export const AddonQtypeRandomSaMatchHandler = makeSingleton(AddonQtypeRandomSaMatchHandlerService);
