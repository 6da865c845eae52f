/*
 * Takes over the calculated handler unchanged except for name and type. The rules for numbers and
 * units are therefore shared, and changing them there changes both types.
 */
import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonQtypeCalculatedHandlerService } from '../../../calculated/services/handlers/calculated';

/** Calculated, made with a simpler form on the site. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeCalculatedSimpleHandlerService extends AddonQtypeCalculatedHandlerService {
    override name = 'AddonQtypeCalculatedSimple';
    override type = 'qtype_calculatedsimple';
}

export const AddonQtypeCalculatedSimpleHandler = makeSingleton(AddonQtypeCalculatedSimpleHandlerService);
