/*
 * Checks the small helpers for names, addresses and roles, the opening of the form that completes
 * a profile, and the reading of people from a tag's HTML. The helpers run for real within the test
 * app. Only the form's test replaces the checks of site and page, and the navigation.
 */
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { useApp } from '../../../../testing/unit/app';
import { CoreUserTagAreaHandler } from './handlers/tag-area';
import { CoreUserHelper } from './user-helper';

useApp();

// Initials are taken by code point after trimming, so a letter made of two UTF-16 units stays
// whole. "A" and "l" become "AL", and a missing name adds nothing.
it.each([
    [{ firstname: 'Ana', lastname: 'lopes' }, 'AL'],
    [{ firstname: ' 𝒜na ' }, '𝒜'],
    [{}, ''],
])('The initials of %o are "%s"', (user, expected) => {
    expect(CoreUserHelper.getUserInitials(user)).toBe(expected);
});

it('Addresses and roles leave out what is missing', () => {
    expect(CoreUserHelper.formatAddress('', 'Porto', 'Portugal')).toBe('Porto, Portugal');
    expect(CoreUserHelper.formatAddress('', undefined, '')).toBe('');

    const role = { roleid: 1, sortorder: 1 };
    // A role's own name goes before the translation of its shortname. The second role has neither,
    // so the shortname itself is shown.
    expect(
        CoreUserHelper.formatRoleList([
            { ...role, name: 'Tutor', shortname: 'teacher' },
            { ...role, name: '', shortname: 'helper' },
        ]),
    ).toBe('Tutor, helper');
});

it.each([
    ['of another account', false, false, 0],
    ['that is open already', true, true, 0],
    ['of the account in use', true, false, 1],
])('The form that completes a profile opens once, and throws nobody out: one %s', (_, isCurrent, isOpen, times) => {
    vi.spyOn(CoreSites.instance, 'isCurrentSite').mockReturnValue(isCurrent);
    vi.spyOn(CoreNavigator.instance, 'isCurrent').mockReturnValue(isOpen);
    // Spying again returns the spy of the case before, so its calls are cleared to count from
    // zero.
    const navigate = vi.spyOn(CoreNavigator.instance, 'navigate').mockClear().mockResolvedValue(true);
    // Many calls are refused together.
    CoreUserHelper.openCompleteProfile('site');
    // The page still counts as not open here, so that check alone can't hold back the second call.
    CoreUserHelper.openCompleteProfile('site');

    expect(navigate).toHaveBeenCalledTimes(times);
});

it('People with a tag are read from the links to their profiles', () => {
    // The parser turns the entity into a plain ampersand, so the id is read as 4 and not as the
    // course's 1.
    const link = '/user/view.php?course=1&amp;id=4';

    // Bo's two links become one person: the picture comes from the first and the name from the
    // second, as alternative text isn't text content. The tag link also has an id, but its path
    // isn't that of a profile.
    expect(
        CoreUserTagAreaHandler.parseContent(
            `<ul><li><a href="${link}"><img src="4.png" alt="Picture of Bo"></a><a href="${link}">Bo Lind</a></li>
            <li><a href="https://a.example/user/profile.php?id=5">Ida</a></li><li><a href="/tag/index.php?id=9">All</a></li></ul>`,
        ),
    ).toEqual([
        { id: 4, fullname: 'Bo Lind', profileimageurl: '4.png' },
        { id: 5, fullname: 'Ida' },
    ]);
});
