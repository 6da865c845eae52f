import { CoreBlockComponent } from './block/block';
import { CoreBlockOnlyTitleComponent } from './only-title/only-title';
import { CoreBlockPreRenderedComponent } from './pre-rendered/pre-rendered';
import { CoreBlockSideBlocksButtonComponent } from './side-blocks-button/side-blocks-button';
import { CoreBlockSideBlocksTourComponent } from './side-blocks-tour/side-blocks-tour';
import { CoreBlockSideBlocksComponent } from './side-blocks/side-blocks';

/** The components that show blocks, for site plug-ins. */
export const CoreBlockComponentsModule = [
    CoreBlockComponent,
    CoreBlockOnlyTitleComponent,
    CoreBlockPreRenderedComponent,
    CoreBlockSideBlocksButtonComponent,
    CoreBlockSideBlocksComponent,
    CoreBlockSideBlocksTourComponent,
];
