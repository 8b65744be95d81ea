/** Whether the value can be the number of a process or of a window. */
export const isId = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) > 0
