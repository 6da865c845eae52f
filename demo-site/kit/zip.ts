/*
 * Builds a zip archive in memory: each file is deflated behind its own header, and a directory
 * that repeats those facts with each file's offset follows, closed by an end record.
 */
import { crc32, deflateRawSync } from 'node:zlib';

const NAMES_IN_UTF8 = 0x800;
const DEFLATED = 8;

/** An archive with these files, by their paths. */
export function createZip(files: Record<string, Buffer>): Buffer {
    const entries: Buffer[] = [];
    const directory: Buffer[] = [];
    let offset = 0;

    for (const [path, content] of Object.entries(files)) {
        const name = Buffer.from(path);
        const packed = deflateRawSync(content);
        // What both headers say of a file: needed version, names, method, time and date, checksum, sizes.
        const facts = Buffer.alloc(26);
        [20, NAMES_IN_UTF8, DEFLATED, 0, 0x21].forEach((value, index) => facts.writeUInt16LE(value, index * 2));
        // The five 16-bit values fill bytes 0 to 9, so these three start at 10, 14 and 18 and the
        // name's length at 22. The last two bytes stay zero: no extra field.
        [crc32(content), packed.length, content.length].forEach((value, index) =>
            facts.writeUInt32LE(value, 10 + index * 4),
        );
        facts.writeUInt16LE(name.length, 22);

        const entry = Buffer.concat([Buffer.from('PK\x03\x04'), facts, name, packed]);
        const place = Buffer.alloc(14);
        place.writeUInt32LE(offset, 10);
        directory.push(Buffer.concat([Buffer.from('PK\x01\x02\x14\x00', 'latin1'), facts, place, name]));
        entries.push(entry);
        // After the last file this is the length of all entries, which is where the directory
        // begins.
        offset += entry.length;
    }

    const end = Buffer.alloc(22);
    end.write('PK\x05\x06', 'latin1');
    end.writeUInt16LE(entries.length, 8);
    end.writeUInt16LE(entries.length, 10);
    end.writeUInt32LE(Buffer.concat(directory).length, 12);
    end.writeUInt32LE(offset, 16);

    return Buffer.concat([...entries, ...directory, end]);
}
