/** Somebody who has worked on a report. */
export interface ReportAuthor {
    id: number;
    fullname: string;
}

export interface ReportListEntry {
    id: number;
    name: string;

    /** What it reads, as people say it. */
    sourcename?: string;

    /** Seconds. */
    timecreated?: number;
    timemodified: number;
    modifiedby?: ReportAuthor;
}

export interface ReportDetails extends ReportListEntry {
    /** Name of the class that gives the data; its parts are joined by backslashes. */
    source: string;

    /** JSON. See `REPORT_CARD_SETTINGS`. */
    settingsdata?: string;
}

export interface ReportRow {
    /** Markup or a number, in the order of the headers. */
    columns: (string | number | null)[];

    // Added by the app.

    /** Whether its card is open. */
    isExpanded?: boolean;
}

/** A report with some of its rows. */
export interface LoadedReport {
    details: ReportDetails;
    data: {
        headers: string[];
        rows: ReportRow[];
        totalrowcount?: number;
    };
}
