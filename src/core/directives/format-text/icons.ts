import { CoreIcons } from '@core/singletons/icons';

const LIBRARIES: Record<string, string> = {
    far: 'regular',
    'fa-regular': 'regular',
    fab: 'brands',
    'fa-brands': 'brands',
};

/** Classes that say how an icon looks, not which it is. */
const LOOK =
    /^fa-(solid|regular|brands|fw|lg|sm|xs|xl|\d+x|li|ul|border|inverse|(pull|stack|rotate|flip)\b.*|spin|pulse)$/;

/** Shows the icons that sites write as empty elements, for a font that the app doesn't have, with its own pictures. */
export function showFontIcons(container: ParentNode): void {
    for (const element of container.querySelectorAll<HTMLElement>('i[class*="fa-"], span[class*="fa-"]')) {
        const classes = [...element.classList];
        const name = classes.find(className => className.startsWith('fa-') && !LOOK.test(className))?.slice(3);
        if (!name || element.childNodes.length) {
            continue;
        }

        const library = classes.map(className => LIBRARIES[className]).find(Boolean) ?? 'solid';
        const src = new URL(CoreIcons.getIconSrc('font-awesome', library, encodeURIComponent(name)), document.baseURI);
        element.style.setProperty('--core-font-icon', `url("${src}")`);
    }
}
