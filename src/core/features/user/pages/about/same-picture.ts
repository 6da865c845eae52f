/** Whether two addresses show the same picture. All of the theme's stand for none, whatever the theme. */
export function isSamePicture(one: string | undefined, other: string | undefined, siteUrl: string): boolean {
    const normalize = (url?: string): string =>
        !url ? 'none' : url.startsWith(`${siteUrl}/theme/image.php`) ? 'default' : url;

    return normalize(one) === normalize(other);
}
