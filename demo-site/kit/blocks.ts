/*
 * Describes the blocks of a page for the app. blocksAnswer declares the shape of the answer, and
 * describeBlocks fills it from the given blocks, with their contents only on request.
 */
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import type { Block } from '../content/blocks';
import type { Call } from './call';
import { contextId } from './contexts';
import { bool, file, int, list, record, text, warnings } from './types';

/**
 * `contents` is optional because describeBlocks leaves the key out when the caller does not want
 * it.
 */
export const blocksAnswer = {
    blocks: list({
        instanceid: int(),
        name: text(),
        region: text(),
        positionid: int().nullable(),
        collapsible: bool(),
        dockable: bool(),
        weight: int(),
        visible: bool(),
        contents: record({
            title: text(),
            content: text(),
            contentformat: int(),
            footer: text(),
            files: list(file),
        }).optional(),
        configs: list({ name: text(), value: text(), type: text() }),
    }),
    warnings: warnings(),
};

/**
 * The order of `blocks` matters, since the index of each becomes its weight: the first gets 0, the
 * second 1.
 */
export function describeBlocks(call: Call, blocks: Block[], withContents: boolean) {
    // The area passed with the content lets call.html replace file placeholders with addresses
    // below the block's own context. Config values are sent as JSON, so the number 5 becomes "5"
    // and the text "a" keeps its quotes inside the string.
    return {
        blocks: blocks.map((block, index) => ({
            instanceid: block.id,
            name: block.name,
            region: block.region,
            positionid: null,
            collapsible: true,
            dockable: false,
            weight: index,
            visible: true,
            ...(withContents && {
                contents: {
                    title: call.html(block.title),
                    content: call.html(
                        block.content ?? '',
                        `${contextId('block', block.id)}/block_${block.name}/content`,
                    ),
                    contentformat: CoreTextFormat.FORMAT_HTML,
                    footer: '',
                    files: [],
                },
            }),
            configs: Object.entries(block.configs ?? {}).map(([name, value]) => ({
                name,
                value: JSON.stringify(value),
                type: 'instance',
            })),
        })),
        warnings: [],
    };
}
