import type { Database } from 'better-sqlite3'

/** The library index for a function that only reads it, as its signature shows. */
export type ReadableIndex = Pick<Database, 'prepare'>

/** The library index for a function that may write to it. */
export type WritableIndex = Pick<Database, 'prepare' | 'exec' | 'transaction' | 'inTransaction'>
