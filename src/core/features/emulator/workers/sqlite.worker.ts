/** Values of SQLite's interface, by the names of its documentation. */
export enum SQLITE {
    OK = 0,
    BUSY = 5,
    NOMEM = 7,
    IOERR = 10,
    NOTFOUND = 12,
    FULL = 13,
    CANTOPEN = 14,
    ROW = 100,
    DONE = 101,
    IOERR_SHORT_READ = 522,
    IOCAP_UNDELETABLE_WHEN_OPEN = 2048,
    IOCAP_POWERSAFE_OVERWRITE = 4096,
    OPEN_READWRITE = 2,
    OPEN_CREATE = 4,
    CONFIG_STMTJRNL_SPILL = 26,
}

/** Types of a column's value. */
export enum SqliteType {
    INTEGER = 1,
    FLOAT = 2,
    NULL = 5,
}

/** 64-bit integers come and go as `bigint`. */
type CompiledFunction = (...args: (number | bigint)[]) => number;

/** Of WebAssembly's memory. */
const PAGE_SIZE = 65536;

const encoder = new TextEncoder();
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

/**
 * SQLite's compiled code. Its package also has a wrapper for JavaScript, but each start of the app waited for those 200 kB.
 * The few functions that the app needs are called directly.
 */
export class Sqlite {
    readonly functions: Record<string, CompiledFunction>;

    private readonly memory = new WebAssembly.Memory({ initial: 256, maximum: 32768 });
    private readonly table: WebAssembly.Table;
    private view = new Uint8Array(this.memory.buffer);

    constructor(code: WebAssembly.Module) {
        const { exports } = new WebAssembly.Instance(code, this.makeImports(code));
        this.functions = exports as typeof this.functions;
        this.table = exports['__indirect_function_table'] as WebAssembly.Table;

        this.functions['__wasm_call_ctors']();
        // What takes back a part of a transaction stays in memory: the databases have no files to spare for it.
        this.functions['sqlite3__wasm_config_i'](SQLITE.CONFIG_STMTJRNL_SPILL, -1);
    }

    /** The memory that SQLite works in. It is another one after SQLite has asked for more. */
    get bytes(): Uint8Array<ArrayBuffer> {
        if (!this.view.length) {
            this.view = new Uint8Array(this.memory.buffer);
        }

        return this.view;
    }

    /** Copies bytes to where SQLite can read them. */
    place(bytes: Uint8Array): number {
        const address = this.functions['malloc'](bytes.length || 1);
        if (!address) {
            throw new SqliteError('out of memory', SQLITE.NOMEM);
        }
        this.bytes.set(bytes, address);

        return address;
    }

    /** Copies a text that ends with a zero. */
    placeText(text: string): number {
        return this.place(encoder.encode(`${text}\0`));
    }

    free(address: number): void {
        this.functions['free'](address);
    }

    readText(address: number, length = this.bytes.indexOf(0, address) - address): string {
        return decoder.decode(this.bytes.subarray(address, address + length));
    }

    readNumber(address: number): number {
        return new DataView(this.memory.buffer).getInt32(address, true);
    }

    writeNumber(address: number, value: number | bigint): void {
        const view = new DataView(this.memory.buffer);
        if (typeof value === 'bigint') {
            view.setBigInt64(address, value, true);
        } else {
            view.setInt32(address, value, true);
        }
    }

    /** Throws what SQLite says about a failure. */
    check(resultCode: number, database: number): void {
        if (resultCode !== SQLITE.OK) {
            throw new SqliteError(this.readText(this.functions['sqlite3_errmsg'](database)), resultCode);
        }
    }

    /**
     * Makes a function that SQLite can call, and answers its address. The parameters are "i" for 32 bits, "j" for 64.
     * Compiled code only calls compiled functions, so this one stands between two worlds.
     */
    makeCallable(parameters: string, run: (...args: never[]) => number): number {
        const types = Array.from(parameters, type => (type === 'i' ? 0x7f : 0x7e));
        const code = Uint8Array.of(
            ...[0x00, 0x61, 0x73, 0x6d, 1, 0, 0, 0],
            // One type: these parameters, and a number as result.
            ...[1, types.length + 5, 1, 0x60, types.length, ...types, 1, 0x7f],
            // It imports "f" of the module "m", and exports it again as "f".
            ...[2, 7, 1, 1, 0x6d, 1, 0x66, 0, 0],
            ...[7, 5, 1, 1, 0x66, 0, 0],
        );
        const { exports } = new WebAssembly.Instance(new WebAssembly.Module(code), { m: { f: run } });
        const address = this.table.grow(1);
        this.table.set(address, exports['f']);

        return address;
    }

    /** What the code expects of a system. Its files come from elsewhere, so what is about files fails here. */
    private makeImports(code: WebAssembly.Module): WebAssembly.Imports {
        const imports: Record<string, Record<string, WebAssembly.ImportValue>> = {};
        for (const { module, name } of WebAssembly.Module.imports(code)) {
            imports[module] ??= {};
            imports[module][name] = () => -1;
        }

        Object.assign(imports['env'], {
            memory: this.memory,
            emscripten_resize_heap: (size: number) => this.grow(size >>> 0),
            emscripten_date_now: () => Date.now(),
            emscripten_get_now: () => performance.now(),
            _localtime_js: (seconds: bigint, address: number) => {
                const date = new Date(Number(seconds) * 1000);
                const time = [date.getSeconds(), date.getMinutes(), date.getHours()];
                const day = [date.getDate(), date.getMonth(), date.getFullYear() - 1900];
                new Int32Array(this.memory.buffer, address, 6).set([...time, ...day]);
            },
        });

        return imports;
    }

    /** A megabyte more than is asked for, so that it happens seldom. */
    private grow(size: number): number {
        try {
            this.memory.grow(Math.ceil((size - this.memory.buffer.byteLength) / PAGE_SIZE) + 16);

            return 1;
        } catch {
            return 0;
        }
    }
}

export class SqliteError extends Error {
    constructor(
        message: string,
        readonly resultCode: number,
    ) {
        super(message);
    }
}
