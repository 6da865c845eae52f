import { CoreLang } from '@core/services/lang';

interface Block {
    language: string;
    text: string;
}

/**
 * Leaves one of each row of blocks that say the same in several languages: the app's language, else its parent, else the
 * first.
 *
 * @param block Matches one block; its groups "language" and "text" are what they say.
 */
export async function chooseLanguageBlocks(text: string, block: RegExp): Promise<string> {
    const row = new RegExp(`(?:${block.source.replace(/\(\?<\w+>/g, '(?:')}\\s*)+`, 'gis');
    if (!row.test(text)) {
        return text;
    }

    const language = await CoreLang.getCurrentLanguage();
    const parent = CoreLang.getParentLanguage();
    row.lastIndex = 0;

    return text.replace(row, match => {
        const blocks = [...match.matchAll(new RegExp(block.source, 'gis'))].map(
            ({ groups }) => groups as unknown as Block,
        );
        const find = (wanted?: string): Block | undefined =>
            wanted ? blocks.find(({ language: own }) => normalize(own) === normalize(wanted)) : undefined;
        const chosen = find(language) ?? find(parent) ?? blocks[0];

        // Space behind the row belongs to the text around it.
        return chosen.text + (/\s*$/.exec(match)?.[0] ?? '');
    });
}

/** Sites write "pt_br" where the app writes "pt-br". */
function normalize(language: string): string {
    return language.toLowerCase().replace('_', '-');
}
