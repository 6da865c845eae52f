/*
 * Supplies the defaults of a block type: it is enabled on every site and has no display data, so a
 * subclass overrides the names and whatever else differs.
 */
import type { BlockDisplayData, BlockTypeHandler } from '../services/block-delegate';
import type { CourseBlock } from '@core/features/course/services/types';

/** Base of the types of blocks. */
export class CoreBlockBaseHandler implements BlockTypeHandler {
    readonly name: string = 'CoreBlockBase';
    readonly blockName: string = 'base';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    getDisplayData(
        _block: CourseBlock,
        _contextLevel: string,
        _instanceId: number,
    ): undefined | BlockDisplayData | Promise<undefined | BlockDisplayData> {
        return undefined;
    }
}
