import koffi from 'koffi'
import { BLOCK_FUNCTION, type MacSystem, type Ref } from './functions.ts'

const BLOCK_BYTES = 32
const DESCRIPTOR_BYTES = 16
const IS_GLOBAL = 1 << 28

type Take = (first: Ref | null, second: Ref | null) => void

interface Block {
  memory: Buffer
  take: Take
}

/**
 * Returns a function that makes a call which reports its result to a block. `take` gets what is reported, which the
 * system releases afterwards.
 */
export function createCompletions({ table }: MacSystem) {
  /** The system still reads a block after it has called it, so each is kept for a later call. */
  const free: Block[] = []

  function createBlock(): Block {
    // A Buffer of its own could be moved while it is small.
    const memory = Buffer.from(new ArrayBuffer(BLOCK_BYTES + DESCRIPTOR_BYTES))
    const block: Block = { memory, take() {} }
    const call = koffi.register(
      (_block: Ref, first: Ref | null, second: Ref | null) => block.take(first, second),
      BLOCK_FUNCTION,
    )
    memory.writeBigUInt64LE(table('_NSConcreteGlobalBlock'), 0)
    memory.writeInt32LE(IS_GLOBAL, 8)
    memory.writeBigUInt64LE(call, 16)
    memory.writeBigUInt64LE(koffi.address(memory) + BigInt(BLOCK_BYTES), 24)
    memory.writeBigUInt64LE(BigInt(BLOCK_BYTES), BLOCK_BYTES + 8)
    return block
  }

  return function complete<Result>(
    call: (block: Ref) => void,
    take: (first: Ref | null, second: Ref | null) => Result,
  ): Promise<Result> {
    const block = free.pop() ?? createBlock()
    return new Promise((resolve, reject) => {
      block.take = (first, second) => {
        free.push(block)
        try {
          resolve(take(first, second))
        } catch (error) {
          reject(error)
        }
      }
      call(koffi.address(block.memory))
    })
  }
}
