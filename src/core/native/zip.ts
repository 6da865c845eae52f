import { makeSingleton } from '@core/singletons/singletons';

export interface ZipProgress {
    loaded: number;
    total: number;
}

/** Unpacks archives. */
export abstract class CoreZip {
    /** Resolves with -1 when the archive can't be unpacked, else with 0. */
    abstract unzip(source: string, destination: string, onProgress?: (progress: ZipProgress) => void): Promise<number>;
}

export const Zip = makeSingleton(CoreZip);
