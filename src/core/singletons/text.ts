import { CorePath } from './path';

/** Slashes at the ends of paths and URLs. */
export class CoreText {
    static addStartingSlash(text = ''): string {
        return text.startsWith('/') ? text : `/${text}`;
    }

    /** Removes one slash. */
    static removeStartingSlash(text = ''): string {
        return text.startsWith('/') ? text.slice(1) : text;
    }

    /** Removes one slash. */
    static removeEndingSlash(text?: string | null): string {
        return text?.endsWith('/') ? text.slice(0, -1) : (text ?? '');
    }

    /** The same as `CorePath.concatenatePaths`. */
    static concatenatePaths(leftPath: string, rightPath: string): string {
        return CorePath.concatenatePaths(leftPath, rightPath);
    }
}
