import { createSerialQueue } from '../../../shared/util/serial-queue.ts'

export type WithProjectLock = <Result>(key: string, work: () => Promise<Result>) => Promise<Result>

/** Returns a function that runs the work of one key at a time, in the order given. */
export function createLocks(): WithProjectLock {
  const queues = new Map<string, { enqueue: ReturnType<typeof createSerialQueue>; holders: number }>()
  return async (key, work) => {
    const queue = queues.get(key) ?? { enqueue: createSerialQueue(), holders: 0 }
    queues.set(key, queue)
    queue.holders++
    try {
      return await queue.enqueue(work)
    } finally {
      if (--queue.holders === 0) queues.delete(key)
    }
  }
}
