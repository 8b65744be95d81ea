/**
 * Offers a call to set the realtime vocabulary that does nothing.
 */
export const speech = { setRealtimeVocabulary() {} }
