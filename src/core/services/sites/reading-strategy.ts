/*
 * Translates a reading strategy into the cache settings of a web service request.
 */
import { ReadingStrategy, type WSPreSets } from '@core/classes/site/types';

/**
 * Returns a new object on each call, which callers may change. Without a strategy it is empty, so
 * spreading it over other settings changes nothing.
 */
export function getReadingStrategyPreSets(strategy?: ReadingStrategy): WSPreSets {
    switch (strategy) {
        case ReadingStrategy.ONLY_CACHE:
            return { omitExpires: true, forceOffline: true };
        case ReadingStrategy.PREFER_CACHE:
            return { omitExpires: true };
        case ReadingStrategy.ONLY_NETWORK:
            return { getFromCache: false, emergencyCache: false };
        case ReadingStrategy.PREFER_NETWORK:
            return { getFromCache: false };
        case ReadingStrategy.STALE_WHILE_REVALIDATE:
            return { updateInBackground: true, getFromCache: true, saveToCache: true };
        case ReadingStrategy.RENEW:
            return { mustBeStored: true };
        default:
            return {};
    }
}
