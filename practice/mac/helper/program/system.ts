import type { SystemName } from '../../../../src/platform/operating-system.ts'

/** The helper speaks as Jarn's own system does, which a test may choose. */
export const systemName = (process.env.JARN_SYSTEM as SystemName | undefined) ?? 'darwin'
