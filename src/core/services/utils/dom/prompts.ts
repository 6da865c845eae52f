import type { AlertOptions } from '@ionic/core';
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

    return new Promise<PromptValue>((resolve, reject) => {
        const deliver = (data: unknown): void => resolve(readValue(type, data));

        const alertButtons =
            Array.isArray(buttons) && buttons.length
                ? buttons.map(({ handler, ...button }) => ({
                      ...button,
                      handler: (data: unknown) => (handler ? handler(data, resolve, reject) : deliver(data)),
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
            .catch(reject);
    });
}

function getDefaultButtons(
    texts: PromptButtons | undefined,
    deliver: (data: unknown) => void,
    reject: (reason?: unknown) => void,
): NonNullable<AlertOptions['buttons']> {
    const { okText, cancelText } = (texts ?? {}) as { okText?: string; cancelText?: string };

    return [
        { text: cancelText ?? Translate.instant('core.cancel'), role: 'cancel', handler: () => reject() },
        { text: okText ?? Translate.instant('core.ok'), handler: deliver },
    ];
}

function readValue(type: PromptInputType, data: unknown): PromptValue {
    switch (type) {
        case 'checkbox':
            return (data as PromptValue[] | undefined)?.[0];
        case 'radio':
            return data as PromptValue;
        default:
            return (data as { promptinput?: string } | undefined)?.promptinput;
    }
}
