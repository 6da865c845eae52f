import { makeSingleton } from '@core/singletons/singletons';

/** The number on the app's icon. */
export abstract class CoreIconBadge {
    /** 0 takes it away. */
    abstract set(count: number): Promise<void>;
}

export const IconBadge = makeSingleton(CoreIconBadge);
