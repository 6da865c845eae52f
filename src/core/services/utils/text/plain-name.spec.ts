/*
 * Runs names through `getPlainName` and compares the results: tags go, entities are decoded, a
 * missing name gives an empty text, and one language remains of two.
 */
import { useAccounts } from '../../../../testing/unit/account';
import { getPlainName } from './plain-name';

useAccounts();

it.each([
    [undefined, ''],
    ['Riverside College', 'Riverside College'],
    ['<b>Tom &amp; Ana</b>', 'Tom & Ana'],
    ['<span lang="en" class="multilang">School</span><span lang="fr" class="multilang">École</span>', 'School'],
    ['{mlang en}School{mlang}{mlang fr}École{mlang}', 'School'],
])('The name %j reads well where no filter sees it, also before anybody is signed in', async (name, expected) => {
    expect(await getPlainName(name)).toBe(expected);
});
