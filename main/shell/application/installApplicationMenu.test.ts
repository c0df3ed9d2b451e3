import { afterEach, describe, expect, test, vi } from 'vitest'
import type { AppUpdateState } from '../../../contracts/application/updateRecords'
import type { DesktopMenu, DesktopShell, MenuItemTemplate } from '../../desktop/DesktopShell'
import { buildMenu } from '../../desktop/system/menu'
import type { AppUpdateService } from '../updates/AppUpdateService'
import { setApplicationLanguage } from './applicationLanguage'
import { installApplicationMenu } from './installApplicationMenu'

afterEach(() => setApplicationLanguage('zh-CN'))

function install(platform: NodeJS.Platform) {
  let menu: DesktopMenu | null = null
  let state = { status: 'idle', availableVersion: null, message: null } as AppUpdateState
  const listeners = new Set<(state: AppUpdateState) => void>()
  const showMessage = vi.fn()
  const shell = {
    name: 'BriskLoom',
    platform,
    dialogs: { showMessage },
    buildMenu: (template: MenuItemTemplate[]) => buildMenu(template, () => {}),
    setApplicationMenu: (next: DesktopMenu | null) => {
      menu = next
    },
    getApplicationMenu: () => menu,
  } as unknown as DesktopShell
  const updateService = {
    getState: () => state,
    onStateChange: (listener: (state: AppUpdateState) => void) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    runMenuAction: async () => state,
  } as unknown as AppUpdateService
  const dispose = installApplicationMenu(shell, updateService, () => {})
  return {
    showMessage,
    dispose,
    findUpdateItem: () => menu?.findItem('briskloom-check-for-updates'),
    listLabels: () => listLabels(menu),
    setState(changes: Partial<AppUpdateState>) {
      state = { ...state, ...changes }
      for (const listener of listeners) listener(state)
    },
  }
}

function listLabels(menu: DesktopMenu | null): string[] {
  return (menu?.items ?? []).flatMap((item) => [item.label, ...listLabels(item.submenu)]).filter(Boolean)
}

test.each(['darwin', 'win32', 'linux'] as const)('on %s every item follows the language', (platform) => {
  const menu = install(platform)
  expect(menu.listLabels().length).toBeGreaterThan(1)
  const withoutChinese = (label: string) => label !== 'BriskLoom' && !/\p{Script=Han}/u.test(label)
  expect(menu.listLabels().filter(withoutChinese)).toEqual([])
  setApplicationLanguage('en')
  expect(menu.listLabels().filter((label) => !/^[\x20-\x7e…]+$/.test(label))).toEqual([])
  menu.dispose()
  expect(menu.listLabels()).toEqual([])
})

describe('the update item', () => {
  test('follows the update in place and keeps its words when the language changes', () => {
    const menu = install('win32')
    const item = menu.findUpdateItem()
    menu.setState({ status: 'checking' })
    expect(item).toMatchObject({ label: '正在检查更新…', isEnabled: false })
    menu.setState({ status: 'available', availableVersion: '1.5.0' })
    expect(item).toMatchObject({ label: '发现新版本 v1.5.0…', isEnabled: true })
    setApplicationLanguage('en')
    expect(menu.findUpdateItem()).toMatchObject({ label: 'Version v1.5.0 available…', isEnabled: true })
  })

  test.each([
    ['up-to-date', null, '当前已是最新版本。'],
    ['error', '检查更新失败，请稍后重试', '检查更新失败，请稍后重试'],
    ['available', null, undefined],
  ] as const)('tells the outcome "%s" that no page shows', async (status, message, shown) => {
    const menu = install('win32')
    menu.setState({ status, message })
    menu.findUpdateItem()?.click()
    await new Promise(setImmediate)
    expect(menu.showMessage.mock.calls.map(([options]) => options.message)).toEqual(shown ? [shown] : [])
  })
})
