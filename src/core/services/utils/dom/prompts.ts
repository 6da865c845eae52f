/*
 * Asks for a single value in an alert and returns it as a promise. The pressed button settles that
 * promise: with the input's value, with a rejection, or through a handler of the caller. When the
 * alert goes without any of these, its dismissal rejects the promise, so nobody waits forever for
 * an alert that is closed.
 */
import type { AlertOptions } from '@ionic/core';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { Translate } from '@core/singletons/translate';
import type { Alerts } from './alerts';

export type PromptInputType = 'password' | 'text' | 'checkbox' | 'radio' | 'email' | 'number' | 'url';

export interface PromptButton {
    text: string;
    role?: string;

    /** Settles the prompt itself. */
    handler?: (data: unknown, resolve: (value: never) => void, reject: (reason?: unknown) => void) => void;
}

export type PromptButtons = PromptButton[] | { okText?: string; cancelText?: string };

type PromptValue = string | boolean | undefined;

export function showPrompt(
    alerts: Alerts,
    message: string,
    header: string | undefined,
    placeholderOrLabel: string | null | undefined,
    type: PromptInputType,
    buttons: PromptButtons | undefined,
    options: AlertOptions,
): Promise<PromptValue> {
    const label = placeholderOrLabel ?? Translate.instant('core.login.password');

    // The first settlement counts: after a button has delivered a value, the rejection that
    // follows each dismissal changes nothing.
    return new Promise<PromptValue>((resolve, reject) => {
        /** Its handlers can take their time. */
        let isLeftToCaller = false;
        const deliver = (data: unknown): void => resolve(readValue(type, data));

        const alertButtons =
            Array.isArray(buttons) && buttons.length
                ? buttons.map(({ handler, ...button }) => ({
                      ...button,
                      handler: (data: unknown) => {
                          isLeftToCaller = !!handler;

                          // The handler's result is passed on to Ionic, which keeps the alert open
                          // on false. A button without a handler delivers the value, whatever its
                          // role.
                          return handler ? handler(data, resolve, reject) : deliver(data);
                      },
                  }))
                : getDefaultButtons(buttons, deliver, reject);

        alerts
            .show({
                ...options,
                header,
                message,
                inputs: [
                    {
                        name: 'promptinput',
                        type,
                        placeholder: label,
                        label,
                        ...(type === 'checkbox' || type === 'radio' ? { value: true } : undefined),
                    },
                ],
                buttons: alertButtons,
            })
            .then(alert => alert.onDidDismiss())
            // It can also go with its page, or stand for a question that was open already.
            .then(() => isLeftToCaller || reject(new CoreCanceledError('')))
            .catch(reject);
    });
}

function getDefaultButtons(
    texts: PromptButtons | undefined,
    deliver: (data: unknown) => void,
    reject: (reason?: unknown) => void,
): NonNullable<AlertOptions['buttons']> {
    // An empty array of buttons ends up here too; it has neither text, so both defaults apply.
    const { okText, cancelText } = (texts ?? {}) as { okText?: string; cancelText?: string };

    // Cancelling rejects without a reason before the alert is dismissed, so the caller doesn't get
    // the CoreCanceledError in that case.
    return [
        { text: cancelText ?? Translate.instant('core.cancel'), role: 'cancel', handler: () => reject() },
        { text: okText ?? Translate.instant('core.ok'), handler: deliver },
    ];
}

function readValue(type: PromptInputType, data: unknown): PromptValue {
    // Ionic shapes the data by the input's type: a list of the ticked values for checkboxes, the
    // bare value for radios, otherwise an object keyed by input name. A ticked box gives [true]
    // and so true; an unticked one gives [] and so undefined, not false.
    switch (type) {
        case 'checkbox':
            return (data as PromptValue[] | undefined)?.[0];
        case 'radio':
            return data as PromptValue;
        default:
            return (data as { promptinput?: string } | undefined)?.promptinput;
    }
}
