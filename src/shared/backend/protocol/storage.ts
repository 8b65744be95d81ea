/** Holds one folder for each user id. A user may read and write only their own. */
export const MEMORY_BUCKET = 'jarn-memory'

/** For POST, followed by "<bucket>/<path>". */
export const STORAGE_WRITE_PATH = '/storage/v1/object/'
/** For HEAD and GET, followed by "<bucket>/<path>". */
export const STORAGE_READ_PATH = '/storage/v1/object/authenticated/'
