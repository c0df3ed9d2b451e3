import { execFile } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import type { Dirent } from 'node:fs'
import { readdir, readFile, rm } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { promisify } from 'node:util'
import type { ImageAppInfo } from '../../../contracts/assets/fileActionRecords'

const runTool = promisify(execFile)

/** Matched against a bundle's whole file name. */
const PHOTO_APP_PATTERNS = [
  /^Adobe Photoshop/i,
  /^Adobe Lightroom/i,
  /^Photoshop/i,
  /^Pixelmator/i,
  /^Affinity Photo/i,
  /^Sketch\.app$/i,
  /^Acorn\.app$/i,
  /^GIMP/i,
  /^Krita/i,
  /^Preview\.app$/i,
  /^Figma\.app$/i,
  /^Eagle\.app$/i,
  /^Billfish/i,
  /^Paintbrush/i,
  /^Seashore/i,
  /^Photoscape/i,
  /^美图秀秀/i,
]
const FALLBACK_APP_PATTERN = /photo|preview|pixelmator|affinity|sketch|figma|eagle|krita|gimp|acorn|paint/i
const WINDOWS_IMAGE_APP_PATTERNS =
  /photoshop|lightroom|paint|krita|gimp|affinity|pixelmator|photoscape|figma|eagle|acorn/i

/** By name. An application whose icon can't be read is remembered too, with the empty text. */
const imageAppsIconCache = new Map<string, string>()

/** The installed image applications, in the order found. Never fails: what can't be read is left out. */
export async function discoverImageApps(platform = process.platform): Promise<ImageAppInfo[]> {
  if (platform === 'win32') return collectWindowsImageApps()
  const apps = await collectBundledImageApps()
  return apps.length === 0 && platform === 'darwin' ? searchAllBundles() : apps
}

async function collectBundledImageApps(): Promise<ImageAppInfo[]> {
  const apps = new Map<string, ImageAppInfo>()
  const folders = [
    '/Applications',
    join(homedir(), 'Applications'),
    '/System/Applications',
    '/System/Applications/Utilities',
  ]
  for (const folder of folders) {
    for (const path of await collectAppPaths(folder)) {
      const name = basename(path, '.app')
      if (apps.has(name) || !PHOTO_APP_PATTERNS.some((pattern) => pattern.test(basename(path)))) continue
      const iconUrl = imageAppsIconCache.get(name) ?? (await appIconDataUrl(path))
      imageAppsIconCache.set(name, iconUrl)
      apps.set(name, { name, iconUrl, path })
    }
  }
  return [...apps.values()]
}

/** The bundles in a folder and in its subfolders, no deeper. */
async function collectAppPaths(folder: string): Promise<string[]> {
  const paths: string[] = []
  for (const entry of await listFolder(folder)) {
    const path = join(folder, entry.name)
    if (entry.name.endsWith('.app')) paths.push(path)
    else if (isVisibleFolder(entry)) {
      const names = (await listFolder(path)).map(({ name }) => name)
      paths.push(...names.filter((name) => name.endsWith('.app')).map((name) => join(path, name)))
    }
  }
  return paths
}

async function searchAllBundles(): Promise<ImageAppInfo[]> {
  const query = "kMDItemContentType == 'com.apple.application-bundle'"
  const found = await runTool('mdfind', [query], { maxBuffer: 2 * 1024 * 1024 }).catch(() => null)
  const apps = new Map<string, ImageAppInfo>()
  for (const path of found?.stdout.split('\n') ?? []) {
    const name = basename(path, '.app')
    if (!apps.has(name) && FALLBACK_APP_PATTERN.test(name)) apps.set(name, { name, iconUrl: '', path })
  }
  return [...apps.values()]
}

async function appIconDataUrl(appPath: string): Promise<string> {
  const resources = join(appPath, 'Contents', 'Resources')
  const icons = (await listFolder(resources)).map(({ name }) => name).filter((name) => name.endsWith('.icns'))
  const icon = icons.find((name) => /icon/i.test(name)) ?? icons[0]
  if (!icon) return ''
  const picture = join(tmpdir(), `briskloom-icon-${process.pid}-${Date.now()}-${randomUUID()}.png`)
  try {
    await runTool('sips', ['-s', 'format', 'png', join(resources, icon), '--out', picture])
    return `data:image/png;base64,${await readFile(picture, 'base64')}`
  } catch {
    return ''
  } finally {
    await rm(picture, { force: true }).catch(() => {})
  }
}

async function collectWindowsImageApps(): Promise<ImageAppInfo[]> {
  const { ProgramFiles, LOCALAPPDATA, APPDATA, 'ProgramFiles(x86)': ProgramFilesX86 } = process.env
  const apps = new Map<string, ImageAppInfo>()
  for (const root of [ProgramFiles, ProgramFilesX86, LOCALAPPDATA, APPDATA]) {
    if (!root) continue
    for (const folder of (await listFolder(root)).filter(isVisibleFolder)) {
      for (const entry of await listFolder(join(root, folder.name))) {
        if (!entry.isFile() || !/.\.exe$/i.test(entry.name)) continue
        const name = entry.name.slice(0, -'.exe'.length)
        if (apps.has(name) || !WINDOWS_IMAGE_APP_PATTERNS.test(`${folder.name} ${name}`)) continue
        apps.set(name, { name, iconUrl: '', path: join(root, folder.name, entry.name) })
      }
    }
  }
  return [...apps.values()]
}

function isVisibleFolder(entry: Dirent): boolean {
  return entry.isDirectory() && !entry.name.startsWith('.')
}

async function listFolder(path: string): Promise<Dirent[]> {
  return readdir(path, { withFileTypes: true }).catch(() => [])
}
