/** Languages that the typesetter speaks. */
const LANGUAGE_PACKS =
    'ar ast bcc bg br ca cdo ce cs cy da de diq en eo es fa fi fr gl he ia it ja kn ko lb lki lt mk nl oc pl pt pt-br qqq ru scn sco sk sl sv th tr uk vi zh-hans zh-hant'.split(
        ' ',
    );

const EXPLICIT_MAPPING: Record<string, string> = { 'zh-tw': 'zh-hant', 'zh-cn': 'zh-hans' };

/** Nothing when neither the language nor its parent has a pack. */
export function findLanguagePack(language: string): string | undefined {
    const candidates = [EXPLICIT_MAPPING[language], language, language.split('-')[0]];

    return candidates.find(candidate => LANGUAGE_PACKS.includes(candidate));
}
