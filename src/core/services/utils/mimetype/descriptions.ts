import { Translate } from '@core/singletons/translate';

/** Describes a type in the user's language, by the type's own text, that of its family, or the general one. */
export function describeMimetype(mimetype: string, family = '', extension = ''): string {
    const [mimetype1, mimetype2 = ''] = mimetype.split('/');
    const params = Object.entries({ mimetype, ext: extension, mimetype1, mimetype2 }).flatMap(([name, value]) => [
        [name, value],
        [name.toUpperCase(), value.toUpperCase()],
        [capitalise(name), capitalise(value)],
    ]);

    for (const name of [mimetype, family, 'default']) {
        const key = `assets.mimetypes.${name.replaceAll('+', '_')}`;
        const text = Translate.instant(key, { $a: Object.fromEntries(params) });

        if (text !== key) {
            return text;
        }
    }

    return mimetype;
}

function capitalise(text: string): string {
    return text.charAt(0).toUpperCase() + text.slice(1);
}
