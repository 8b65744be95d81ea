import { STEERING } from '../../shared/safety/model-orders.ts'

/** Whether a text from documentation gives orders to the model that will read it. */
export const isSuspect = (text: string): boolean => {
  const plain = text.normalize('NFKC').replace(/\s+/g, ' ')
  return STEERING.some(([pattern]) => pattern.test(plain))
}
