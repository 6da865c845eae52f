/** One option of a menu of grades. */
export interface GradeMenuOption {
    label: string;

    /** Position in the list, from 1, or the default option's own value. */
    value: string | number;
}

export function makeMenuFromList(
    list: string,
    defaultLabel: string | undefined,
    separator: string,
    defaultValue: string | number | undefined,
): GradeMenuOption[] {
    const options = list.split(separator).map((label, index) => ({ label: label.trim(), value: index + 1 }));

    return defaultLabel ? [{ label: defaultLabel, value: defaultValue || 0 }, ...options] : options;
}
