import { CorePlatform } from '@core/services/platform';
import { renderInlineStyles } from '@core/utils/inline-styles';
import { type Box, measure } from './measure';
import { UserTourAlignment, UserTourSide } from './options';

const ARROW_HEIGHT = 10;
const MARGIN = 6;

/** The arrow keeps off the round corners, and stays on the shortest text. */
const ARROW_INSET = { min: 14, max: 120 };

type Styles = Record<string, string | number>;

/** Places a text and its arrow beside an element. */
export class CoreUserToursPopoverLayout {
    readonly wrapperStyles: Styles = {};
    readonly wrapperArrowStyles: Styles = {};
    wrapperInlineStyles = '';
    wrapperArrowInlineStyles = '';

    private readonly box: Box;

    constructor(
        element: HTMLElement,
        private readonly side: UserTourSide,
        private readonly alignment: UserTourAlignment,
    ) {
        this.box = measure(element);
        this.calculateStyles();
    }

    calculateStyles(): void {
        switch (this.getPhysicalSide()) {
            case UserTourSide.Top:
                this.calculateWrapperTopSideStyles();
                break;
            case UserTourSide.Bottom:
                this.calculateWrapperBottomSideStyles();
                break;
            case UserTourSide.Right:
                this.calculateWrapperRightSideStyles();
                break;
            case UserTourSide.Left:
                this.calculateWrapperLeftSideStyles();
                break;
        }

        this.wrapperInlineStyles = renderInlineStyles(this.wrapperStyles);
        this.wrapperArrowInlineStyles = renderInlineStyles(this.wrapperArrowStyles);
    }

    private getPhysicalSide(): UserTourSide {
        if (this.side !== UserTourSide.Start && this.side !== UserTourSide.End) {
            return this.side;
        }

        return (this.side === UserTourSide.Start) === CorePlatform.isRTL ? UserTourSide.Right : UserTourSide.Left;
    }

    private calculateWrapperTopSideStyles(): void {
        this.wrapperStyles['bottom'] = this.box.windowHeight - this.box.top + ARROW_HEIGHT + MARGIN;
        this.calculateWrapperArrowVerticalStyles('bottom', 'top');
        this.calculateWrapperHorizontalAlignmentStyles();
    }

    private calculateWrapperBottomSideStyles(): void {
        this.wrapperStyles['top'] = this.box.top + this.box.height + ARROW_HEIGHT + MARGIN;
        this.calculateWrapperArrowVerticalStyles('top', 'bottom');
        this.calculateWrapperHorizontalAlignmentStyles();
    }

    private calculateWrapperRightSideStyles(): void {
        this.wrapperStyles['left'] = this.box.left + this.box.width + ARROW_HEIGHT + MARGIN;
        this.calculateWrapperArrowHorizontalStyles('left', 'right');
        this.calculateWrapperVerticalAlignmentStyles();
    }

    private calculateWrapperLeftSideStyles(): void {
        this.wrapperStyles['right'] = this.box.windowWidth - this.box.left + ARROW_HEIGHT + MARGIN;
        this.calculateWrapperArrowHorizontalStyles('right', 'left');
        this.calculateWrapperVerticalAlignmentStyles();
    }

    private calculateWrapperHorizontalAlignmentStyles(): void {
        const { left, width, windowWidth } = this.box;

        if (this.alignment === UserTourAlignment.Center) {
            this.calculateWrapperCenterHorizontalAlignmentStyles();
            this.setRoom(2 * Math.min(left + width / 2, windowWidth - left - width / 2) - MARGIN);
        } else if ((this.alignment === UserTourAlignment.Start) !== CorePlatform.isRTL) {
            this.calculateWrapperLeftAlignmentStyles();
            this.setRoom(windowWidth - left);
        } else {
            this.calculateWrapperRightAlignmentStyles();
            this.setRoom(left + width);
        }
    }

    /** The text gets no wider than there is room up to the edge of the window. */
    private setRoom(width: number): void {
        this.wrapperStyles['--user-tour-room'] = width - MARGIN;
    }

    private calculateWrapperVerticalAlignmentStyles(): void {
        if (this.alignment === UserTourAlignment.Center) {
            this.calculateWrapperCenterVerticalAlignmentStyles();
        } else if (this.alignment === UserTourAlignment.Start) {
            this.calculateWrapperTopAlignmentStyles();
        } else {
            this.calculateWrapperBottomAlignmentStyles();
        }
    }

    private calculateWrapperCenterHorizontalAlignmentStyles(): void {
        Object.assign(this.wrapperStyles, {
            left: this.box.left + this.box.width / 2,
            transform: 'translateX(-50%)',
            'transform-origin': '0 50%',
        });
        Object.assign(this.wrapperArrowStyles, { left: '50%', transform: 'translateX(-50%)' });
    }

    private calculateWrapperCenterVerticalAlignmentStyles(): void {
        Object.assign(this.wrapperStyles, {
            top: this.box.top + this.box.height / 2,
            transform: 'translateY(-50%)',
            'transform-origin': '50% 0',
        });
        Object.assign(this.wrapperArrowStyles, { top: '50%', transform: 'translateY(-50%)' });
    }

    private calculateWrapperLeftAlignmentStyles(): void {
        this.wrapperStyles['left'] = this.box.left;
        this.wrapperArrowStyles['left'] = this.getArrowInset(this.box.width);
    }

    private calculateWrapperRightAlignmentStyles(): void {
        this.wrapperStyles['right'] = this.box.windowWidth - this.box.left - this.box.width;
        this.wrapperArrowStyles['right'] = this.getArrowInset(this.box.width);
    }

    private calculateWrapperTopAlignmentStyles(): void {
        this.wrapperStyles['top'] = this.box.top;
        this.wrapperArrowStyles['top'] = this.getArrowInset(this.box.height);
    }

    private calculateWrapperBottomAlignmentStyles(): void {
        this.wrapperStyles['bottom'] = this.box.windowHeight - this.box.top - this.box.height;
        this.wrapperArrowStyles['bottom'] = this.getArrowInset(this.box.height);
    }

    private calculateWrapperArrowVerticalStyles(edge: 'top' | 'bottom', border: 'top' | 'bottom'): void {
        this.calculateArrowStyles(edge, border);
    }

    private calculateWrapperArrowHorizontalStyles(edge: 'left' | 'right', border: 'left' | 'right'): void {
        this.calculateArrowStyles(edge, border);
    }

    /** An arrow is one coloured border of an element without a size. */
    private calculateArrowStyles(edge: string, border: string): void {
        Object.assign(this.wrapperArrowStyles, {
            [edge]: -2 * ARROW_HEIGHT,
            [`border-${border}-color`]: 'var(--popover-background)',
        });
    }

    /** Points at the middle of the element. */
    private getArrowInset(size: number): number {
        return Math.min(Math.max(size / 2 - ARROW_HEIGHT, ARROW_INSET.min), ARROW_INSET.max);
    }
}
