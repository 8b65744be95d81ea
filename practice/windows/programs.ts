/** What Wine needs, each with a file that shows that it is installed. */
export const WINE_PACKAGES = {
  wine: '/usr/bin/wineboot',
  wine64: '/usr/lib/wine/wine64',
  xvfb: '/usr/bin/Xvfb',
}
