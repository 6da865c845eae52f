/**
 * Whether a path that came from outside (an archive, a site, a typed name) stays in the folder that it is joined to.
 * An ending "/" is fine: archives mark folders so.
 */
export function isSafeRelativePath(path: string): boolean {
    if (!path || path.startsWith('/') || /^[a-z]:/i.test(path) || /[\\\0]/.test(path)) {
        return false;
    }

    return !path.split('/').some(segment => segment === '..' || segment === '.');
}
