/*
 * Searches course categories by criteria and can add everything below the matches. Ancestor paths,
 * worked out from the parent links, serve both that widening and the depth and path of the answer.
 */
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import { categories, courses, type Category } from '../content/courses';
import { defineFunction } from '../kit/function';
import { bool, int, list, text } from '../kit/types';

export default defineFunction({
    parameters: {
        criteria: list({ key: text(/id|ids|name|parent|idnumber|visible/), value: text() }).default([]),
        addsubcategories: bool().default(true),
    },
    answer: list({
        id: int(),
        name: text(),
        idnumber: text(),
        description: text(),
        descriptionformat: int(),
        parent: int(),
        sortorder: int(),
        coursecount: int(),
        visible: int(),
        depth: int(),
        path: text(),
    }),
    run({ criteria, addsubcategories }, call) {
        const { site } = call;
        const all = site.rows(categories).all;
        // Ids from the top category down to this one: 7 under 3 gives [3, 7], hence depth 2 and
        // path /3/7. The recursion ends where no parent row is found, so parent links must not
        // form a loop.
        const path = ({ id, parent }: Category): number[] => {
            const above = all.find(category => category.id === parent);

            return [...(above ? path(above) : []), id];
        };
        // All criteria must hold, so an empty list matches every category. Values are compared as
        // text, and visible is fixed at 1, so asking for 0 finds nothing.
        const matches = (category: Category): boolean =>
            criteria.every(({ key, value }) =>
                key === 'ids'
                    ? value.split(',').includes(String(category.id))
                    : String({ ...category, visible: 1, idnumber: '' }[key]) === value,
            );
        const found = all.filter(matches);

        // Filtering the full list keeps the row order and gives each category once, even when both
        // it and its parent match. A match on 3 also brings 7, whose path contains 3.
        return all
            .filter(
                category =>
                    found.includes(category) ||
                    (addsubcategories && path(category).some(id => found.some(item => item.id === id))),
            )
            .map(category => ({
                id: category.id,
                name: call.html(category.name),
                idnumber: '',
                description: category.description,
                descriptionformat: CoreTextFormat.FORMAT_HTML,
                parent: category.parent,
                sortorder: category.sortorder,
                coursecount: site.rows(courses).where({ category: category.id, visible: true }).length,
                visible: 1,
                depth: path(category).length,
                path: `/${path(category).join('/')}`,
            }));
    },
});
