const unknown = async () => null

/** What step checks read from terminals, files and memory. These checks stay unread. */
export const loopReaders = {
  probe: {
    termTabs: unknown,
    readHead: unknown,
    memoryHas: unknown,
  },
}
