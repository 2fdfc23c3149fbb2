import { EventEmitter } from 'node:events';
import { createRequire } from 'node:module';
import type { Connection, Database, LbugValue, PreparedStatement } from '@ladybugdb/core';
import { createSerialQueue } from '../../../shared/common/serialQueue';
import { messageOf } from '../../../shared/common/unknownValues';
import { createLogger } from '../app/logger';
import { initGraphSchema, SCHEMA_STATEMENT_COUNT } from './graphSchema';
import { type GraphParams, inlineParams } from './literals';
import { type GraphRow, rowsOf } from './rows';
import { unwindJoined, unwindRows } from './unwindRows';

const log = createLogger('Graph');

type Engine = typeof import('@ladybugdb/core');
// Not imported: on a machine where the engine doesn't load, the application starts all the same and says so.
const loadEngine = (): Engine => createRequire(import.meta.url)('@ladybugdb/core');

export type GraphState = 'disconnected' | 'connecting' | 'connected' | 'error';

const MEBIBYTE = 1024 * 1024;
// Left alone, the engine takes most of the machine's memory for itself, and so much address space for each graph that a
// process has room for fifteen.
export const MEMORY_LIMIT = 256 * MEBIBYTE;
export const ADDRESS_SPACE = 16 * 1024 * MEBIBYTE;
const FEW_ROWS = 10;

let liveEngineClients = 0;

type Write = (graph: GraphClient) => Promise<void>;

/**
 * A graph of its own in memory, and the one way to it. Statements run in the order in which they are given, one after
 * another: those given without a wait between them are never parted by somebody else's.
 */
export class GraphClient extends EventEmitter {
  private engine: Engine | null = null;
  private database: Database | null = null;
  private connection: Connection | null = null;
  private state: GraphState = 'disconnected';
  private holdsEngine = false;
  private readonly prepared = new Map<string, PreparedStatement>();
  private readonly next = createSerialQueue();
  /** The writes since a new graph began to be filled. */
  private meanwhile: Write[] | null = null;

  getState(): GraphState {
    return this.state;
  }

  setState(state: GraphState): void {
    this.state = state;
    this.emit('stateChanged', state);
  }

  isOpen(): boolean {
    return this.state === 'connected' && this.connection !== null;
  }

  async open(): Promise<void> {
    if (this.isOpen()) return;
    this.setState('connecting');
    try {
      this.engine = loadEngine();
      await this.connect(this.engine);
    } catch (failure) {
      this.setState('error');
      log.error('Failed to open graph database', messageOf(failure));
      throw failure;
    }
    this.holdsEngine = true;
    liveEngineClients += 1;
    this.setState('connected');
    log.info(`LadybugDB ${this.engine.Database.getVersion()} open in process (:memory:)`);
  }

  private async connect(engine: Engine): Promise<void> {
    const database = new engine.Database(':memory:', MEMORY_LIMIT, true, false, ADDRESS_SPACE);
    const connection = new engine.Connection(database, 1);
    await connection.init();
    this.take(database, connection);
  }

  requireConn(): Connection {
    if (!this.connection) throw new Error('Graph not open. Call open() first.');
    return this.connection;
  }

  async initSchema(): Promise<void> {
    await this.inTurn(initGraphSchema);
    log.info(`Graph schema initialized (${SCHEMA_STATEMENT_COUNT} tables)`);
  }

  private inTurn<T>(job: (connection: Connection) => Promise<T>): Promise<T> {
    return this.next(() => job(this.requireConn()));
  }

  /** Waits for the statements that were given before. */
  caughtUp(): Promise<void> {
    return this.next(() => Promise.resolve());
  }

  private async execute(connection: Connection, cypher: string, params: Record<string, LbugValue>) {
    let statement = this.prepared.get(cypher);
    if (!statement) {
      statement = await connection.prepare(cypher);
      if (!statement.isSuccess()) throw new Error(statement.getErrorMessage());
      this.prepared.set(cypher, statement);
    }
    return connection.execute(statement, params);
  }

  query(cypher: string, params: GraphParams = {}): Promise<GraphRow[]> {
    return this.inTurn(async (connection) => {
      if (Object.keys(params).length === 0) return rowsOf(await connection.query(cypher));
      try {
        return await rowsOf(await this.execute(connection, cypher, params));
      } catch (failure) {
        log.warn('prepare/execute failed; falling back to inline params', messageOf(failure));
        return rowsOf(await connection.query(inlineParams(cypher, params)));
      }
    });
  }

  async writeTransaction(cypher: string, params?: GraphParams): Promise<void> {
    this.meanwhile?.push((graph) => graph.writeTransaction(cypher, params));
    await this.query(cypher, params);
  }

  /**
   * Runs a statement for each row, which it calls `row`. A few rows are found by their keys, one after another; for many
   * the engine goes through its tables once. A long series of rows is given some hundred at a time.
   */
  async writeRows(cypher: string, rows: GraphParams[]): Promise<void> {
    this.meanwhile?.push((graph) => graph.writeRows(cypher, rows));
    const run = (statement: string, params: Record<string, LbugValue>) =>
      this.inTurn(async (connection) => rowsOf(await this.execute(connection, statement, params)));
    if (rows.length > FEW_ROWS) {
      const unwound = unwindJoined(cypher, rows) ?? unwindRows(cypher, rows);
      await run(unwound.statement, { rows: unwound.rows });
    } else await Promise.all(rows.map((row) => run(cypher.replaceAll('row.', '$'), row)));
  }

  /**
   * Fills a new graph and puts it in the place of this one, which is there for everybody until then. What is written
   * meanwhile is written into the new one as well. Emptying this one instead would not give its memory back.
   */
  async renew<T>(fill: (fresh: GraphClient) => Promise<T>): Promise<T> {
    const fresh = new GraphClient();
    const meanwhile: Write[] = [];
    try {
      await fresh.open();
      this.meanwhile = meanwhile;
      // The engine makes its tables while the first records are read.
      const [, outcome] = await Promise.all([fresh.initSchema(), fill(fresh)]);
      await this.next(async () => {
        for (const write of meanwhile) await write(fresh);
        const { database, connection } = this;
        this.take(fresh.database, fresh.connection);
        fresh.take(database, connection);
      });
      return outcome;
    } finally {
      this.meanwhile = null;
      await fresh.close();
    }
  }

  private take(database: Database | null, connection: Connection | null): void {
    this.prepared.clear();
    this.database = database;
    this.connection = connection;
  }

  /** Closes the graph after the statements that were given before. */
  close(): Promise<void> {
    if (this.holdsEngine) liveEngineClients -= 1;
    this.holdsEngine = false;
    return this.next(async () => {
      try {
        await this.connection?.close();
        await this.database?.close();
      } finally {
        this.engine = null;
        this.take(null, null);
        this.setState('disconnected');
        log.info(
          liveEngineClients > 0 ? `Graph closed (engine still held by ${liveEngineClients} client(s))` : 'Graph closed',
        );
      }
    });
  }
}
