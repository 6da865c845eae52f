import { DBNAME } from '@core/services/database/app';
import { DATABASES_FOLDER, type StatementsRequest } from './workers/database-messages';
import { startDatabaseWorker } from './workers/start-database-worker';

/** The build runs this before the app: SQLite opens the app's database while the browser still reads the app's code. */
const worker = startDatabaseWorker(DATABASES_FOLDER);
worker.postMessage([{ id: 0, database: DBNAME, statements: [] }] satisfies StatementsRequest[]);
// Without it, the app starts one itself.
worker.onerror = () => (window.earlyDatabaseWorker = undefined);
window.earlyDatabaseWorker = worker;
