/*
 * Checks the limit, the order and the separation of the search history against a real table, by
 * area and by account.
 */
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { SITE_SCHEMA } from './database/search-history';
import { CoreSearchHistory } from './search-history';

const { signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA] }]);

it('keeps the ten latest searches of each box and account', async () => {
    const ana = await signIn('ana');
    const search = (text: string) => CoreSearchHistory.insertOrUpdateSearchText('people', text);
    const getTexts = async (area: string, siteId?: string) =>
        (await CoreSearchHistory.getSearchHistory(area, siteId)).map(({ searchedtext }) => searchedtext);

    vi.useFakeTimers({ toFake: ['Date'] });
    await CoreSearchHistory.insertOrUpdateSearchText('glossary', 'marsh');
    // Eleven different texts, with "a" twice. The second "a" moves it ahead of "j", so "k" pushes
    // out "b", by then the oldest.
    for (const text of ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i', 'j', 'a', 'k']) {
        // Each search needs a later time: a repeated text keeps its rowid, so on equal times "a"
        // would stay behind the others.
        vi.setSystemTime(Date.now() + 1);
        await search(text);
    }
    vi.useRealTimers();

    expect(await getTexts('people')).toEqual(['k', 'a', 'j', 'i', 'h', 'g', 'f', 'e', 'd', 'c']);
    expect((await CoreSearchHistory.getSearchHistory('people'))[1].times).toBe(2);
    expect(await getTexts('glossary')).toEqual(['marsh']);

    await signIn('bo');
    expect(await getTexts('people')).toEqual([]);
    expect(await getTexts('people', ana.getId())).toHaveLength(10);
});
