/** Pictures of icons that come with the app. */
export class CoreIcons {
    /** @param icon Its name, or one of its older names: there is a picture for each. */
    static getIconSrc(font: string, library: string, icon: string): string {
        return `assets/fonts/${font}/${library}/${icon}.svg`;
    }
}
