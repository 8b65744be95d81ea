/** The older setup window. When it closes, it must call `allowIslandAutoShow`. */
export const wizard = {
  open(_step?: number) {},
  isOpen: () => false,
  failureCount: () => 0,
}
