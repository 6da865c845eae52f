import { CoreLogger } from '@core/singletons/logger';

const logger = CoreLogger.getInstance('CoreUtilsProvider');

export type TreeNode<T> = T & { children: TreeNode<T>[] };

/** Builds a tree of the list's own nodes, parents before children. Deeper nodes are moved up to the last level. */
export function formatTree<T extends object>(
    list: T[],
    parentFieldName = 'parent',
    idFieldName = 'id',
    rootParentId: unknown = 0,
    maxDepth = 5,
): TreeNode<T>[] {
    const nodes = list as (TreeNode<T> & Record<string, unknown>)[];
    const nodesById = new Map(nodes.map(node => [node[idFieldName], node]));
    const depths = new Map<unknown, number>();
    const tree: TreeNode<T>[] = [];

    for (const node of nodes) {
        if (node[idFieldName] === undefined) {
            logger.error(`Node with incorrect ${idFieldName}:${node[idFieldName]} found on formatTree`);
        }

        node.children ??= [];
    }

    for (const node of nodes) {
        const id = node[idFieldName];
        const parentId = node[parentFieldName];

        if (id === undefined || parentId === undefined) {
            logger.error(
                `Node with incorrect ${idFieldName}:${id} or ${parentFieldName}:${parentId} found on formatTree`,
            );
        }

        if (parentId === rootParentId) {
            tree.push(node);
            depths.set(id, 1);
            continue;
        }

        const parent = nodesById.get(parentId);
        const parentDepth = depths.get(parentId);

        if (!parent) {
            logger.error(`Node parent:${parentId} not found on formatTree`);
        } else if (parentDepth === undefined) {
            // The parent comes later in the list.
            parent.children.push(node);
        } else if (parentDepth < maxDepth) {
            parent.children.push(node);
            depths.set(id, parentDepth + 1);
        } else {
            const grandparentId = parent[parentFieldName];
            const grandparent = grandparentId ? nodesById.get(grandparentId) : undefined;

            if (!grandparent) {
                logger.error(`Node parent of parent:${grandparentId} not found on formatTree`);
                continue;
            }

            grandparent.children.push(node);
            depths.set(id, maxDepth);
            Object.assign(node, { [parentFieldName]: grandparentId });
        }
    }

    return tree;
}
