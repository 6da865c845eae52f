import type { FrameRecord } from '@core/native/folder-frames';
import { FRAME_TRY } from './frame-connection';

/** Under this name the app remembers whose the open frames are: their own word wouldn't do. */
const OWNER_KEY = 'frame-owner/';

type UnownedRecord = Omit<FrameRecord, 'owner'>;

/** What pages save, on its way from the journals of their frames to whoever keeps it. */
export class FrameRecords {
    keep = (_record: FrameRecord): Promise<void> => Promise.reject(new Error('Nobody keeps what pages save.'));

    /** What is being kept or has been, by its id: a record can come by two ways. */
    private readonly records = new Map<string, Promise<void>>();
    private readonly openFrames = new Set<string>();

    addFrame(id: string, owner?: string): void {
        this.openFrames.add(id);
        if (owner) {
            localStorage.setItem(OWNER_KEY + id, owner);
        }
    }

    /** Resolves when nothing is being kept any more. */
    async removeFrame(id: string): Promise<void> {
        await Promise.allSettled(this.records.values());
        this.openFrames.delete(id);
    }

    /** Tells whether the journal can forget it. */
    async add(record: UnownedRecord): Promise<boolean> {
        const { id } = record;
        const owner = localStorage.getItem(OWNER_KEY + getFrameId(id));

        try {
            if (owner) {
                const isKept = this.records.get(id) ?? this.keep({ ...record, owner });
                this.records.set(id, isKept);
                await isKept;
            }

            return true;
        } catch {
            this.records.delete(id);

            return false;
        }
    }

    /** Adds what was found in the journals of frames that are gone, in its order. Resolves with what they can forget. */
    async collect(records: UnownedRecord[]): Promise<string[]> {
        const kept: string[] = [];
        const needed = new Set(this.openFrames);

        for (const record of records) {
            if (await this.add(record)) {
                kept.push(record.id);
            } else {
                needed.add(getFrameId(record.id));
            }
        }

        Object.keys(localStorage)
            .filter(key => key.startsWith(OWNER_KEY) && !needed.has(key.slice(OWNER_KEY.length)))
            .forEach(key => localStorage.removeItem(key));

        return kept;
    }
}

function getFrameId(recordId: string): string {
    return recordId.split('/')[0].split(FRAME_TRY)[0];
}
