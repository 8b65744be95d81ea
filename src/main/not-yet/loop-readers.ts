const unknown = async () => null

/** What step checks read from terminals and memory. These checks stay unread. */
export const loopReaders = {
  probe: {
    termTabs: unknown,
    memoryHas: unknown,
  },
}
