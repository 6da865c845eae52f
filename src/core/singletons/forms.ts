import type { ElementRef } from '@angular/core';
import type { AbstractControl } from '@angular/forms';
import { CoreEvents } from './events';

/** What became of a form. */
export enum CoreFormAction {
    CANCEL = 'cancel',
    SUBMIT = 'submit',
}

/** The value of a ticked check box that was given none. */
const DEFAULT_CHECKBOX_VALUE = 'on';

/** Tells about forms, so that drafts of their fields can go, and reads them. */
export class CoreForms {
    /** @param online Whether the site has the data already. */
    static triggerFormSubmittedEvent(formRef?: ElementRef<HTMLElement>, online?: boolean, siteId?: string): void {
        trigger(CoreFormAction.SUBMIT, formRef, siteId, online);
    }

    /** To be called when a form is left without saving. */
    static triggerFormCancelledEvent(formRef?: ElementRef<HTMLElement>, siteId?: string): void {
        trigger(CoreFormAction.CANCEL, formRef, siteId);
    }

    /** Has every field of the form say what is wrong with it. */
    static showErrors(form: AbstractControl): void {
        form.markAllAsTouched();
        // Ionic's fields read their state from what is drawn, and only when they are told.
        requestAnimationFrame(() => setTimeout(() => form.markAllAsTouched()));
    }

    /**
     * The values of the form's named fields. A check box or toggle gives true or false, radio buttons the value of the
     * chosen one, a list with several choices the values joined by commas.
     *
     * @param part Limits the result to the fields inside this element.
     */
    static getDataFromForm(form: HTMLFormElement, part: HTMLElement = form): Record<string, string | boolean> {
        const data: Record<string, string | boolean> = {};

        for (const field of form.elements) {
            if (
                !isField(field) ||
                !part.contains(field) ||
                !field.name ||
                field.type === 'submit' ||
                field.type === 'file'
            ) {
                continue;
            }

            if (field.type === 'checkbox') {
                data[field.name] = (field as HTMLInputElement).checked;
            } else if (isOfPlainCheckbox(field)) {
                data[field.name] = field.value === DEFAULT_CHECKBOX_VALUE;
            } else if (field instanceof HTMLSelectElement) {
                data[field.name] = [...field.selectedOptions].map(option => option.value).join(',');
            } else if (field.type !== 'radio' || (field as HTMLInputElement).checked) {
                data[field.name] = field.value;
            }
        }

        return data;
    }
}

function trigger(action: CoreFormAction, formRef?: ElementRef<HTMLElement>, siteId?: string, online?: boolean): void {
    if (formRef) {
        CoreEvents.trigger(CoreEvents.FORM_ACTION, { action, form: formRef.nativeElement, online }, siteId);
    }
}

function isField(element: Element): element is HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement {
    return (
        element instanceof HTMLInputElement ||
        element instanceof HTMLSelectElement ||
        element instanceof HTMLTextAreaElement
    );
}

/** The check boxes and toggles of Ionic put a hidden field into the form. Values that an author gave them stay. */
function isOfPlainCheckbox({ parentElement }: HTMLElement): boolean {
    return (
        !!parentElement?.matches('ion-checkbox, ion-toggle') &&
        (parentElement as HTMLIonCheckboxElement).value === DEFAULT_CHECKBOX_VALUE
    );
}
