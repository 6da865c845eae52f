import type { Type } from '@angular/core';

/** Where the text stands, seen from the control that it tells about. `Start` and `End` follow the reading direction. */
export enum UserTourSide {
    Top = 'top',
    Bottom = 'bottom',
    Right = 'right',
    Left = 'left',
    Start = 'start',
    End = 'end',
}

/** Which edges of the text and the control are in line. */
export enum UserTourAlignment {
    Start = 'start',
    Center = 'center',
    End = 'end',
}

/** The look and place of a tour. */
export interface UserTourLayout {
    /** What the tour tells. Its button calls `CoreUserTours.dismiss()`. */
    component: Type<unknown>;
    componentProps?: Record<string, unknown>;
    /** The control that stays bright. It needs a side and an alignment. Without one the text stands in the middle. */
    focus?: HTMLElement;
    side?: UserTourSide;
    alignment?: UserTourAlignment;
}

export interface UserTourOptions extends UserTourLayout {
    id: string;
    /** The tour shows while this element is in view. By default the one in focus. */
    watch?: HTMLElement;
    /** Milliseconds before it appears, by default 200. */
    delay?: number;
}

/** Stops a tour that the user hasn't closed. It comes again another time. */
export interface UserTourHandle {
    cancel(): Promise<void>;
}
