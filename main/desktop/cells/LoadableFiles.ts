import { loadableAddress } from '../../../contracts/wire/loadableAddress'
import type { ReadNames } from '../DesktopShell'

/** Addresses of files that others name carry nothing else. */
const COMPANION_QUERY = /^(?:\?place=nearest)?$/

/** The file of a cell's page, and what belongs to that. */
export class LoadableFiles {
  private named: Promise<readonly string[]> | undefined

  constructor(
    private readonly address: string,
    private readonly companions: readonly string[],
    private readonly readNames: ReadNames,
  ) {}

  /** Takes an asset address. `findOwn` answers where the file lies. */
  async include(requested: string, findOwn: (address: string) => Promise<string | null>): Promise<boolean> {
    const wanted = new URL(loadableAddress(requested))
    const own = new URL(loadableAddress(this.address))
    if (this.isItself(requested)) return true
    const [, , space] = own.pathname.split('/')
    if (!COMPANION_QUERY.test(wanted.search) || wanted.pathname.split('/')[2] !== space) return false
    this.named ??= findOwn(this.address).then((path) => (path ? this.listNames(path) : []))
    const name = decodeURIComponent(wanted.pathname).split('/').at(-1)?.toLowerCase() ?? ''
    const known = [...this.companions, ...(await this.named)]
    return name !== '' && known.some((text) => isNameIn(name, text.toLowerCase()))
  }

  /** What belongs to it can name further files, as a figure's atlas does its pictures. */
  hearLoaded(address: string, path: string): void {
    if (this.isItself(address)) return
    const before = this.named
    this.named = this.listNames(path).then(async (names) => [...((await before) ?? []), ...names])
  }

  private isItself(address: string): boolean {
    const [own, other] = [this.address, address].map((text) => new URL(loadableAddress(text)))
    return own?.pathname === other?.pathname && own?.search === other?.search
  }

  private async listNames(path: string): Promise<readonly string[]> {
    const names = await this.readNames(path).catch(() => [])
    return [...names].flatMap((text) => [text, decodeName(text)])
  }
}

/** Folders, or further words, may stand before a name. */
function isNameIn(name: string, text: string): boolean {
  return (
    text.endsWith(name) && (text.length === name.length || /[\\/:\s]/.test(text.at(-name.length - 1) ?? ''))
  )
}

/** Texts in JSON and in XML write some signs by their numbers. */
function decodeName(text: string): string {
  const plain = text.replace(/\\u([\da-f]{4})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
  try {
    return decodeURIComponent(plain)
  } catch {
    return plain
  }
}
