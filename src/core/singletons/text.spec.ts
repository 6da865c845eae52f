import { CoreText } from './text';

it.each([
    { text: '/', added: '/', withoutStart: '', withoutEnd: '' },
    { text: 'a', added: '/a', withoutStart: 'a', withoutEnd: 'a' },
    { text: '//a//', added: '//a//', withoutStart: '/a//', withoutEnd: '//a/' },
    { text: undefined, added: '/', withoutStart: '', withoutEnd: '' },
])('CoreText adds and removes one slash at the ends of $text', ({ text, added, withoutStart, withoutEnd }) => {
    expect(CoreText.addStartingSlash(text)).toBe(added);
    expect(CoreText.removeStartingSlash(text)).toBe(withoutStart);
    expect(CoreText.removeEndingSlash(text)).toBe(withoutEnd);
});
