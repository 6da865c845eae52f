import { DBNAME } from '@core/services/database/app';
import { DATABASES_FOLDER, type StatementsRequest } from './workers/database-messages';
import { startDatabaseWorker } from './workers/start-database-worker';

/** The build runs this before the app: SQLite opens the app's database while the browser still reads the app's code. */
const worker = startDatabaseWorker(DATABASES_FOLDER);
// SQLite's functions are compiled when they are first used, so it also answers something like the app's first questions.
const statements = ["SELECT * FROM pragma_table_info('sites') WHERE name = '' ORDER BY type LIMIT 0, 1", 'SELECT 1'];
worker.postMessage([{ id: 0, database: DBNAME, statements }] satisfies StatementsRequest[]);
// Without it, the app starts one itself.
worker.onerror = () => (window.earlyDatabaseWorker = undefined);
window.earlyDatabaseWorker = worker;
