import type { FileItem } from '@core/services/file-helper';

/** What a form has of a field, whatever its type. */
export interface FieldForm {
    text: string;

    /** What some types have beside it: the text of a link or picture, or a longitude. */
    extra: string;
    chosen: string[];
    files: readonly FileItem[];

    /** In a search: whether entries must have all that was chosen. */
    isAllRequired: boolean;
}

export const getEmptyFieldForm = (): FieldForm => ({
    text: '',
    extra: '',
    chosen: [],
    files: [],
    isAllRequired: false,
});

/** The fields of a form by their ids. */
export type DatabaseForm = Record<number, FieldForm>;
