import type { Database } from 'better-sqlite3'

/** What a function may do with the library index shows in its signature: readers take this one … */
export type ReadableIndex = Pick<Database, 'prepare'>

/** … and writers this one. */
export type WritableIndex = Pick<Database, 'prepare' | 'exec' | 'transaction' | 'inTransaction'>
