/** A library as others name it. */
export interface H5PLibraryReference {
    machineName: string;
    majorVersion: number;
    minorVersion: number;
}

/** What a library or a package lists of the libraries that it needs. */
export interface H5PDependencyLists {
    preloadedDependencies?: H5PLibraryReference[];
    dynamicDependencies?: H5PLibraryReference[];
    editorDependencies?: H5PLibraryReference[];
}

export type H5PDependencyType = 'preloaded' | 'dynamic' | 'editor';

/** A library of a package: what its "library.json" says, and where it lies. */
export interface H5PPackageLibrary extends H5PLibraryReference, H5PDependencyLists {
    title: string;
    patchVersion: number;
    fullscreen?: number;
    preloadedJs?: { path: string }[];
    preloadedCss?: { path: string }[];
    dropLibraryCss?: { machineName: string }[];
    addTo?: H5PAddTo;
    semantics?: H5PSemanticsField[];
    uploadDirectory: string;
}

/** The texts in which a library is wanted that nobody names, such as one that sets maths. */
export interface H5PAddTo {
    content?: { types?: { text?: { regex?: string } }[] };
}

export interface H5PPackageData {
    libraries: H5PPackageLibrary[];
    mainJsonData: Record<string, unknown> & H5PDependencyLists & { title?: unknown; mainLibrary?: string };
    contentJsonData: Record<string, unknown>;
}

/** A library of the device. */
export interface H5PLoadedLibrary extends H5PLibraryReference, Required<H5PDependencyLists> {
    libraryId: number;
    title: string;
    patchVersion: number;
    fullscreen: number;
    preloadedJs: string[];
    preloadedCss: string[];

    /** The libraries whose styles it replaces. */
    dropLibraryCss: string[];
    semantics?: H5PSemanticsField[];
    addTo?: H5PAddTo;
}

/** The libraries that a content uses, by type and name. Those with a smaller weight are loaded first. */
export type H5PDependencyMap = Record<string, { library: H5PLoadedLibrary; type: H5PDependencyType; weight: number }>;

/** Describes a part of a content's parameters. */
export interface H5PSemanticsField {
    name?: string;
    type?: string;
    optional?: boolean;

    // Of groups and lists.
    fields?: H5PSemanticsField[];
    isSubContent?: boolean;
    field?: H5PSemanticsField;

    // Of numbers; the largest one is also the most items of a list.
    min?: number;
    max?: number;
    step?: number;
    decimals?: number;

    // Of choices.
    options?: H5PSelectOption[];
    multiple?: boolean;

    // Of texts.
    tags?: string[];
    font?: Partial<Record<'size' | 'family' | 'color' | 'background' | 'spacing' | 'height', unknown>>;
    maxLength?: number;
    extraAttributes?: string[];
}

export interface H5PSelectOption {
    value?: unknown;
    type?: string;
    options?: { value?: unknown }[];
}

/** What stands in the frame around a content. Downloads and codes to embed it have no place in the app. */
export interface H5PDisplayOptions {
    frame: boolean;
    export: false;
    embed: false;
    copyright: boolean;
    icon: boolean;
}
