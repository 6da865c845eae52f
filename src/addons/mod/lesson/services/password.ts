import { CoreError } from '@core/classes/errors/error';
import type { ReadingStrategy } from '@core/classes/site/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { AddonModLesson } from './lesson';
import type { LessonAccessInfo, LessonRecord } from './types';

export interface LessonPasswordOptions {
    /** Whether the user can be asked. */
    ask?: boolean;
    cmId?: number;
    readingStrategy?: ReadingStrategy;
    siteId?: string;
}

export interface LessonWithPassword {
    accessInfo: LessonAccessInfo;

    // Where a password is needed.
    password?: string;

    /** As only those see it who know the password. */
    lesson?: LessonRecord;
}

/** Somebody can't open the lesson now. The message says why. */
export class LockedLessonError extends CoreError {
    override name = 'LockedLessonError';
}

/** Finds the password of a lesson that has one. Rejects with a `LockedLessonError` when that doesn't open it. */
export async function getLessonPassword(
    lessonId: number,
    { ask, ...options }: LessonPasswordOptions,
): Promise<LessonWithPassword> {
    const accessInfo = await AddonModLesson.getAccessInformation(lessonId, options);
    const [reason, ...others] = accessInfo.preventaccessreasons;

    if (!reason) {
        return { accessInfo };
    }
    if (!others.length && AddonModLesson.isPasswordProtected(accessInfo)) {
        const known = await tryStoredPassword(lessonId, { ask, ...options });

        if (known ?? ask) {
            return { accessInfo, ...(known ?? (await askForPassword(lessonId, options))) };
        }
    }

    throw new LockedLessonError(reason.message);
}

/** Rejects when the site doesn't accept it. Else it is remembered. */
export async function validatePassword(
    lessonId: number,
    password: string,
    options: Omit<LessonPasswordOptions, 'ask'>,
): Promise<Required<Pick<LessonWithPassword, 'lesson' | 'password'>>> {
    const lesson = await AddonModLesson.getLessonWithPassword(lessonId, { ...options, password });
    await AddonModLesson.storePassword(lessonId, password, options.siteId);

    return { lesson, password };
}

/** Resolves with nothing where none is known, or no longer. */
async function tryStoredPassword(
    lessonId: number,
    { ask, ...options }: LessonPasswordOptions,
): Promise<Pick<LessonWithPassword, 'lesson' | 'password'> | undefined> {
    const stored = await AddonModLesson.getStoredPassword(lessonId, options.siteId);
    if (stored === undefined) {
        return undefined;
    }

    try {
        return await validatePassword(lessonId, stored, options);
    } catch (error) {
        // A wrong one is forgotten. Otherwise the site has said nothing about it, and nobody has to type it again.
        if (ask && (await AddonModLesson.getStoredPassword(lessonId, options.siteId)) !== undefined) {
            throw error;
        }

        return undefined;
    }
}

async function askForPassword(
    lessonId: number,
    options: Omit<LessonPasswordOptions, 'ask'>,
): Promise<Pick<LessonWithPassword, 'lesson' | 'password'>> {
    let accepted: Pick<LessonWithPassword, 'lesson' | 'password'> = {};

    await CoreDomUtils.promptPassword({
        title: 'addon.mod_lesson.enterpassword',
        submit: 'addon.mod_lesson.continue',
        validator: async password => {
            try {
                accepted = await validatePassword(lessonId, password, options);

                return { password, validated: true };
            } catch (error) {
                return { password, validated: false, error: getErrorMessageFromError(error) };
            }
        },
    });

    CoreEvents.trigger('addon_mod_lesson_password_known', { lessonId }, options.siteId);

    return accepted;
}
