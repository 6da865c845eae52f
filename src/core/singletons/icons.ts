const LIBRARIES: Record<string, string> = { fas: 'solid', far: 'regular', fab: 'brands' };

/** Pictures of icons that come with the app. */
export class CoreIcons {
    private static pictures: Partial<Record<string, string>> = {};

    /** Reads the icons that the app itself names, all at once. */
    static async load(): Promise<void> {
        this.pictures = await (await fetch('assets/icons.json')).json();
    }

    /** The picture of a name such as "fas-bell", for an `<ion-icon>`. Nothing before it is read, or if the app doesn't name it. */
    static getPicture(name: string): string | undefined {
        const picture = this.pictures[name];

        return picture && `data:image/svg+xml;utf8,${picture}`;
    }

    /** The same, or else the address of its file. Nothing for a name that isn't of the font. */
    static getFontIconSrc(name: string): string | undefined {
        const [, library, icon] = /^(fa[srb])-(.+)$/.exec(name) ?? [];

        return icon && (this.getPicture(name) ?? this.getIconSrc('font-awesome', LIBRARIES[library], icon));
    }

    /** @param icon Its name, or one of its older names: there is a picture for each. */
    static getIconSrc(font: string, library: string, icon: string): string {
        return `assets/fonts/${font}/${library}/${icon}.svg`;
    }
}
