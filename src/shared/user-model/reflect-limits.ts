/**
 * Plain numbers; app and route equal the caps in entry.ts.
 */
export const REFLECT_LIMITS = {
  turns: 40,
  turnText: 600,
  outcomes: 40,
  ask: 240,
  route: 40,
  app: 60,
  perList: 12,
  candidates: 8,
}
