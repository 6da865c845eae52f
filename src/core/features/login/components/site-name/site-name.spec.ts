/*
 * Checks what is left of a site's name as plain text: nothing for a missing one, decoded entities
 * without tags, and English alone from either notation for several languages.
 */
import { useAccounts } from '../../../../../testing/unit/account';
import { getPlainSiteName } from './site-name';

useAccounts();

it.each([
    [undefined, ''],
    ['Riverside College', 'Riverside College'],
    ['<b>Tom &amp; Ana</b>', 'Tom & Ana'],
    ['<span lang="en" class="multilang">School</span><span lang="fr" class="multilang">École</span>', 'School'],
    ['{mlang en}School{mlang}{mlang fr}École{mlang}', 'School'],
])('The site name %j reads well before anybody is signed in', async (name, expected) => {
    expect(await getPlainSiteName(name)).toBe(expected);
});
