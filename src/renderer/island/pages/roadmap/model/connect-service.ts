import type { StackPlan } from '../../../../../shared/roadmap/roadmap.ts'
import type { FactKey } from './records.ts'
import { normalizeTool } from './tool-logos.ts'

/** The services to which Jarn can sign in from the island, by the fact that each would fill. */
const CONNECTABLE: Partial<Record<FactKey, readonly string[]>> = {
  host: ['netlify', 'railway', 'cloudflare'],
  database: ['supabase', 'neon'],
}

/** The service to connect for a missing fact: the one that the user has chosen in the stack plan. */
export function connectServiceFor(fact: FactKey, plan: StackPlan = {}): string | undefined {
  const chosen = normalizeTool((fact === 'host' ? plan.hosting : plan.database) ?? '')
  return CONNECTABLE[fact]?.find((service) => service === chosen)
}
