/** Where every page of the application lives. */
export const PAGE_ORIGIN = 'http://briskloom.localhost'

/** What every asset address begins with. */
export const ASSET_ADDRESS_START = 'briskloom-asset://'
const ASSET_PATH = '/asset/'

/**
 * What `src`, `url()` and `fetch` can load for an asset address. Any other address comes back unchanged.
 * Asset addresses are stored, compared and logged as they are; only the place that loads one calls this.
 */
export function loadableAddress(address: string): string {
  return address.startsWith(ASSET_ADDRESS_START)
    ? PAGE_ORIGIN + ASSET_PATH + address.slice(ASSET_ADDRESS_START.length)
    : address
}

/** The asset address that a requested path, with its query, stands for; null when it stands for none. */
export function requestedAssetAddress(path: string): string | null {
  return path.startsWith(ASSET_PATH) ? ASSET_ADDRESS_START + path.slice(ASSET_PATH.length) : null
}
