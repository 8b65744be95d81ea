const unknown = async () => null

/** What step checks read from windows, terminals, files and memory. These checks stay unread. */
export const loopReaders = {
  probe: {
    windowText: unknown,
    termTabs: unknown,
    stat: () => Promise.reject(new Error('Files cannot be read yet.')),
    readHead: unknown,
    memoryHas: unknown,
  },
}
