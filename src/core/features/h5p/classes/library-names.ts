import type { H5PLibraryReference } from './types';

const LIBRARY = /^([\w.-]{1,255})[ -](\d{1,5})\.(\d{1,5})$/;

/** Reads "H5P.Column 1.13". Nothing when it names no library. */
export function libraryFromString(text: string): H5PLibraryReference | null {
    const [, machineName, major, minor] = LIBRARY.exec(text) ?? [];

    return machineName && !/^\.+$/.test(machineName)
        ? { machineName, majorVersion: Number(major), minorVersion: Number(minor) }
        : null;
}

export function libraryToString({ machineName, majorVersion, minorVersion }: H5PLibraryReference): string {
    return `${machineName} ${majorVersion}.${minorVersion}`;
}

/** All patches of a version share a folder. */
export function libraryToFolderName({ machineName, majorVersion, minorVersion }: H5PLibraryReference): string {
    return `${machineName}-${majorVersion}.${minorVersion}`;
}
