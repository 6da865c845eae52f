/*
 * Handles numerical questions exactly as calculated ones, with the component and all judging
 * inherited. Only the name and type differ, so changes to the calculated handler apply here too.
 */
import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonQtypeCalculatedHandlerService } from '../../../calculated/services/handlers/calculated';

/** A number, with or without a unit. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeNumericalHandlerService extends AddonQtypeCalculatedHandlerService {
    override name = 'AddonQtypeNumerical';
    override type = 'qtype_numerical';
}

export const AddonQtypeNumericalHandler = makeSingleton(AddonQtypeNumericalHandlerService);
