/** A column, upwards, or its direction: `{ added: 'desc' }`. In a list, the first column that differs decides. */
export type TableSorting<Row> = SortingItem<Row> | SortingItem<Row>[];

type SortingItem<Row> = (keyof Row & string) | { [Column in keyof Row]?: 'asc' | 'desc' };

export type OrderedColumn = [column: string, direction: 'asc' | 'desc'];

export function normalizedSorting<Row>(sorting: TableSorting<Row>): OrderedColumn[] {
    const items = Array.isArray(sorting) ? sorting : [sorting];

    return items.map(item => (typeof item === 'string' ? [item, 'asc'] : (Object.entries(item)[0] as OrderedColumn)));
}

/** Sorts the list itself, the way the database does: empty columns before numbers, numbers before texts. */
export function sortRecords<Row extends object>(records: Row[], order: OrderedColumn[]): Row[] {
    return records.sort((first, second) => {
        for (const [column, direction] of order) {
            const difference = compare(Reflect.get(first, column), Reflect.get(second, column));

            if (difference) {
                return direction === 'asc' ? difference : -difference;
            }
        }

        return 0;
    });
}

function compare(first: unknown, second: unknown): number {
    const kinds = kindOf(first) - kindOf(second);

    if (kinds || first === second) {
        return kinds;
    }

    return (first as string) < (second as string) ? -1 : 1;
}

function kindOf(value: unknown): number {
    return typeof value === 'string' ? 2 : typeof value === 'number' ? 1 : 0;
}
