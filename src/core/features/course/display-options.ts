import { CorePhpCompat } from '@core/singletons/php-compat';
import { isTrueOrOne } from '@core/utils/values';

/**
 * Whether something is shown beside the content of a file, a page or a link. It is unless the teacher has switched it off.
 *
 * @param displayoptions As the activity's record has them, in the site's own notation.
 * @param name Such as "printintro".
 */
export function isShownBeside(displayoptions: string | undefined, name: string): boolean {
    const options = CorePhpCompat.unserialize(displayoptions) as Record<string, unknown> | false | undefined;
    const value = options ? options[name] : undefined;

    return value === undefined || isTrueOrOne(value);
}
