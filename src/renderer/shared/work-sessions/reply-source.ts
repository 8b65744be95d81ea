/** Whether a turn of this route was answered without reading anything. */
export const repliedFromModelMemory = (route: string): boolean => /^(?:loop:)?(?:chat|teach)$/i.test(route)
