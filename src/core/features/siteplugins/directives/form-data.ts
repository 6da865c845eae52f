import { CoreForms } from '@core/singletons/forms';
import type { CoreSitePluginsPluginContentComponent } from '../components/plugin-content/plugin-content';
import { CoreSitePlugins } from '../services/siteplugins';
import type { ContentArguments } from '../services/types';

/**
 * Puts together what an element of a template sends: its own values, those that the plug-in has answered, and those of a
 * form. The later win.
 *
 * @param formName The form's name or id.
 */
export function collectData(
    element: HTMLElement,
    content: CoreSitePluginsPluginContentComponent | null,
    args: ContentArguments = {},
    useOtherData?: unknown,
    formName?: string,
): ContentArguments {
    const data = content ? CoreSitePlugins.loadOtherDataInArgs(args, content.otherData, useOtherData) : { ...args };
    const form = formName && findForm(element, formName);

    return form ? { ...data, ...CoreForms.getDataFromForm(form) } : data;
}

/** Pages that were left stay in the document, with forms of the same names. */
function findForm(element: HTMLElement, name: string): HTMLFormElement | undefined {
    const ownPage = element.closest('.ion-page');
    const forms = [...document.forms].filter(form => form.getAttribute('name') === name || form.id === name);

    return forms.find(form => ownPage?.contains(form)) ?? forms[0];
}
