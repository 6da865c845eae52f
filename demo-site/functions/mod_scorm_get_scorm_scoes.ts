/*
 * Lists the organizations and the parts of a SCORM activity as one flat list. Organizations come
 * first, then the parts, each with the identifiers of its organization and its parent, from which
 * the tree can be put together.
 */
import { defineFunction } from '../kit/function';
import { getOrganizations, getPartId, getScormFor, requireOpen } from '../kit/scorm';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { scormid: int(), organization: text().default('') },
    answer: {
        scoes: list({
            id: int(),
            scorm: int(),
            manifest: text(),
            organization: text(),
            parent: text(),
            identifier: text(),
            launch: text(),
            scormtype: text(),
            title: text(),
            sortorder: int(),
            extradata: list({ element: text(), value: text() }).optional(),
        }),
        warnings: warnings(),
    },
    run({ scormid, organization: wanted }, call) {
        const scorm = getScormFor(call, scormid);
        requireOpen(scorm);

        const organizations = getOrganizations(scorm);
        // With three parts, these have the places 0 to 2, the first organization has -1, the
        // second 3 and the third 4, so no place is used twice. A part that names no organization
        // belongs to the first, and one without a parent hangs right below its organization. Parts
        // are sorted from 2 on, because organizations have 1.
        const all = [
            ...organizations.map(({ identifier, title }, index) => ({
                // They have the places around the parts.
                id: index ? getPartId(scorm, scorm.parts.length + index - 1) : getPartId(scorm, -1),
                scorm: scormid,
                manifest: 'MANIFEST',
                organization: '',
                parent: '/',
                identifier,
                launch: '',
                scormtype: '',
                title,
                sortorder: 1,
            })),
            ...scorm.parts.map(({ organization = organizations[0].identifier, ...part }, index) => ({
                id: getPartId(scorm, index),
                scorm: scormid,
                manifest: 'MANIFEST',
                organization,
                parent: part.parent ?? organization,
                identifier: part.identifier,
                launch: part.launch ?? '',
                scormtype: part.isAsset ? 'asset' : part.launch ? 'sco' : '',
                title: part.title,
                sortorder: index + 2,
                ...(part.parameters && { extradata: [{ element: 'parameters', value: part.parameters }] }),
            })),
        ];

        // Without a wanted organization everything stays; with one, just the records that name it
        // do.
        return { scoes: all.filter(sco => !wanted || sco.organization === wanted), warnings: [] };
    },
});
