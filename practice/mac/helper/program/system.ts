import type { SystemName } from '../../../../src/platform/operating-system.ts'

/** The helper uses the protocol of Jarn's system, which a test may choose. */
export const systemName = (process.env.JARN_SYSTEM as SystemName | undefined) ?? 'darwin'
