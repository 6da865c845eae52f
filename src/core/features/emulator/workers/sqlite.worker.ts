/** Constants of SQLite's C API, named as in its documentation. */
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

/** 64-bit integers are passed and returned as `bigint`. */
type CompiledFunction = (...args: (number | bigint)[]) => number;

/** The size of a page of WebAssembly memory, in bytes. */
const PAGE_SIZE = 65536;

const encoder = new TextEncoder();
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

/**
 * Calls SQLite's WebAssembly module directly. The package also has a JavaScript wrapper, but loading its 200 kB delayed
 * each start of the app, and the app needs only a few functions.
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
        // Keeps statement journals in memory, because the pool has no files reserved for them.
        this.functions['sqlite3__wasm_config_i'](SQLITE.CONFIG_STMTJRNL_SPILL, -1);
    }

    /** A view of SQLite's memory. Growing the memory detaches the view, so it is created again then. */
    get bytes(): Uint8Array<ArrayBuffer> {
        if (!this.view.length) {
            this.view = new Uint8Array(this.memory.buffer);
        }

        return this.view;
    }

    /** Copies bytes into SQLite's memory and returns their address. */
    place(bytes: Uint8Array): number {
        const address = this.functions['malloc'](bytes.length || 1);
        if (!address) {
            throw new SqliteError('out of memory', SQLITE.NOMEM);
        }
        this.bytes.set(bytes, address);

        return address;
    }

    /** Copies a string into SQLite's memory, with a terminating zero, and returns its address. */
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

    /** Throws SQLite's error message unless the result code is OK. */
    check(resultCode: number, database: number): void {
        if (resultCode !== SQLITE.OK) {
            throw new SqliteError(this.readText(this.functions['sqlite3_errmsg'](database)), resultCode);
        }
    }

    /**
     * Returns a function pointer through which SQLite can call `run`. Each letter of `parameters` is the type of a
     * parameter: "i" for 32 bits, "j" for 64. The function table only accepts WebAssembly functions, so `run` is
     * wrapped in a tiny module.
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

    /**
     * Builds the system functions that the module imports. Files are accessed through the VFS, so the file calls just
     * fail.
     */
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

    /**
     * Grows the memory to a megabyte more than `size`, so that it rarely has to grow. Returns 1 on success and 0 on
     * failure.
     */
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
