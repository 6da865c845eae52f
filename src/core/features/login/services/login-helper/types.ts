import { InjectionToken } from '@angular/core';
import type { SafeHtml } from '@angular/platform-browser';
import type { SiteSummary } from '@core/services/sites/types';
import type { WSWarning } from '@core/services/ws/types';

/** A page of the app, and what it is opened with. */
export type PageRoute = [path: string, params: Record<string, unknown>];

export interface ListedAccount extends SiteSummary {
    /** What waits for the user there: unread notifications. */
    badge: number;

    /** Something that was done there hasn't been sent. It is known a moment after the list. */
    isUnsent?: boolean;
}

/** The stored accounts, by site. */
export interface GroupedAccounts {
    currentSite?: SiteSummary;
    /** Other accounts of the current account's site. */
    sameSite: ListedAccount[];
    /** A list for each other site. */
    otherSites: ListedAccount[][];
    /** Of all accounts, the current one included. */
    count: number;
}

/** What the list of accounts asks of the notifications, which provide it. */
export abstract class CoreSiteCounters {
    /** How many notifications the account's user hasn't read. */
    abstract getSiteCounter(siteId: string): Promise<number>;
}

/** A way to sign in beside name and password. */
export interface LoginMethod {
    /** Language key. */
    label: string;
    icon: string;
    /** Runs by itself for those who must sign in again. */
    isDefault?: boolean;
    action(): Promise<void>;
}

/** Features add ways to sign in under this token. */
export const LOGIN_METHODS = new InjectionToken<LoginMethod[]>('LOGIN_METHODS');

/** The times of the last requests for a new password, in milliseconds, by the site's address. */
export type PasswordResets = Record<string, number>;

export interface PasswordResetAnswer {
    /** The site's code for what it has done, such as "emailpasswordconfirmsent". */
    status: string;
    /** What to tell the user. It can hold markup. */
    notice: string;
    /** What was wrong with the request. */
    warnings?: WSWarning[];
}

/** Texts for a form's errors, by the name of the validator that finds them. */
export type FieldErrorMessages = Partial<
    Record<
        'required' | 'requiredTrue' | 'email' | 'pattern' | 'url' | 'minlength' | 'maxlength' | 'min' | 'max',
        string
    >
>;

/** What sorting a site's own profile fields for the sign-up form needs of them. */
export interface SignupField {
    signup?: boolean | number;
    categoryid?: number;
    categoryname?: string;
}

export interface SignupFieldCategory<Field extends SignupField> {
    id: number;
    name: string;
    fields: Field[];
}

/** Trusted markup, or a text without any. */
export type Message = SafeHtml | string;
