import type { DatabaseAdvancedSearchItem } from './types';

/** What a list of entries shows, and in which order. */
export interface DatabaseSearchState {
    sortBy: number;
    sortDirection: 'ASC' | 'DESC';
    page: number;
    text: string;

    /** Whether the entries are those that were found. */
    searching: boolean;
    searchingAdvanced: boolean;
    advanced: DatabaseAdvancedSearchItem[];
}

export const getEmptySearch = (): DatabaseSearchState => ({
    sortBy: 0,
    sortDirection: 'DESC',
    page: 0,
    text: '',
    searching: false,
    searchingAdvanced: false,
    advanced: [],
});
