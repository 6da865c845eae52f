/*
 * Registers the MathJax filter at app start. This only makes the handler known; the typesetter
 * itself is loaded later, by handleHtml.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonFilterMathJaxLoaderHandler } from './services/handlers/mathjaxloader';

export const AddonFilterMathJaxLoaderModule = makeEnvironmentProviders([
    onAppStart(() => void CoreFilterDelegate.registerHandler(AddonFilterMathJaxLoaderHandler.instance)),
]);
