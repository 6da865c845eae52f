/** Answers of the site. Apart from the other tables, because the worker of the databases knows it, too. */
export const WS_CACHE_TABLE = 'ws_cache';
