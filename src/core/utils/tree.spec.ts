import { formatTree } from './tree';

interface Category {
    id?: number;
    parent: number;
}

/** Writes a tree as `1(2(3))`. */
const toText = (nodes: (Category & { children: Category[] })[]): string =>
    nodes
        .map(({ id, children }) => {
            const inner = toText(children as (Category & { children: Category[] })[]);

            return inner ? `${id}(${inner})` : id;
        })
        .join(' ');

describe('trees made of flat lists', () => {
    const build = (list: Category[], rootId = 0, maxDepth = 5) =>
        toText(formatTree(list, 'parent', 'id', rootId, maxDepth));
    let errors: string[];

    beforeEach(() => {
        errors = [];
        vi.spyOn(console, 'error').mockImplementation((...values) => void errors.push(values.join(' ')));
    });

    afterEach(() => {
        vi.restoreAllMocks();
    });

    it('moves what is too deep up to the last level', () => {
        const chain = [1, 2, 3, 4, 5, 6, 7].map(id => ({ id, parent: id - 1 }));

        expect(build(chain)).toBe('1(2(3(4(5 6 7))))');
        expect(chain[5].parent).toBe(4);
        expect(errors).toEqual([]);
    });

    it.each([
        {
            name: 'a category as root',
            list: [
                { id: 2, parent: 9 },
                { id: 3, parent: 2 },
            ],
            rootId: 9,
            tree: '2(3)',
        },
        {
            name: 'children before their parents',
            list: [
                { id: 2, parent: 1 },
                { id: 1, parent: 0 },
            ],
            tree: '1(2)',
        },
        {
            name: 'an order kept',
            list: [3, 1, 2].map(id => ({ id, parent: 0 })),
            tree: '3 1 2',
        },
    ])('$name', ({ list, rootId, tree }) => {
        expect(build(list, rootId)).toBe(tree);
        expect(errors).toEqual([]);
    });

    it('leaves out what has no place, and logs it', () => {
        const list = [
            { id: 1, parent: 0 },
            { id: 2, parent: 8 },
            { id: 3, parent: 2 },
        ];

        expect(build(list)).toBe('1');
        expect(errors).toHaveLength(1);
        expect(errors[0]).toContain('Node parent:8 not found on formatTree');

        expect(build([{ parent: 0 }])).toBe('');
        expect(errors[1]).toContain('Node with incorrect id:undefined found on formatTree');
    });
});
