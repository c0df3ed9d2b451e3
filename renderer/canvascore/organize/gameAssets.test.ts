import { expect, test } from 'vitest'
import type { ProjectFile } from '../../../contracts/spaces/fileIndexRecords'
import { runAtOnce } from '../runInSlices'
import { fileExtension, isRasterFile } from './fileKinds'
import {
  collapseSpinePackageFiles,
  getAssetExtension,
  getCanvasGameAssetKind,
  getSpinePackageStem,
  isCanvasResourceDependency,
  spinePackageKey,
} from './gameAssets'

test.each([
  ['briskloom-asset://space/a/hero.FBX?variant=original#x', 'fbx'],
  ['refs/Logo #2.pdf', 'pdf'],
  ['refs/what?.PNG', 'png'],
  ['C:\\refs\\photo.Jpeg', 'jpeg'],
  ['refs/README', 'readme'],
  ['refs.v2/ending.', ''],
])('the extension of %s', (value, extension) => {
  expect(getAssetExtension(value)).toBe(extension)
  if (!value.includes('://')) expect(fileExtension(value)).toBe(extension)
})

test.each([
  ['scene.GLB', 'model'],
  ['chars/hero.skel', 'spine'],
  ['hero.skel.bytes', 'spine'],
  ['hero.bytes', 'none'],
  ['spineboy.json', 'spine'],
  ['chars/hero_skeleton.json', 'spine'],
  ['hero_ske.json', 'dragonbones'],
  ['dragonbones_hero.json', 'dragonbones'],
  ['hero.json', 'none'],
])('%s is of the kind %s', (path, kind) => {
  expect(getCanvasGameAssetKind(path)).toBe(kind)
})

test('files that only serve another are known by their names', () => {
  const paths = [
    'hero_tex.json',
    'hero.atlas',
    'hero.atlas.txt',
    'scene.bin',
    'wood.mtl',
    'hero_tex.png',
    'a.txt',
  ]
  expect(paths.filter(isCanvasResourceDependency)).toEqual(paths.slice(0, 5))
})

test.each([
  ['Hero.skel.bytes', 'Hero', '/hero'],
  ['chars/Hero-PMA.skel', 'Hero', 'chars/hero'],
  ['hero-pro_2.png', 'hero', '/hero'],
  ['hero_2-pro.png', 'hero_2', '/hero_2'],
  ['hero.spine.json', 'hero.spine', '/hero.spine'],
  ['README', undefined, undefined],
])('%s belongs to the package %s', (path, stem, key) => {
  expect(getSpinePackageStem(path)).toBe(stem)
  expect(spinePackageKey(path)).toBe(key)
})

test('a skeleton package becomes its most specific skeleton', () => {
  const paths = [
    'a/hero-ess.skel',
    'a/hero.skel.bytes',
    'a/hero.png',
    'A/hero_2.png',
    'a/hero.txt',
    'b/hero.png',
    'c/fox-pro.skel',
    'c/fox-ess.skel',
  ]
  const files = paths.map((relativePath) => ({ relativePath }) as ProjectFile)
  const collapsed = runAtOnce(collapseSpinePackageFiles(files, isRasterFile))
  expect(collapsed.files.map((file) => file.relativePath)).toEqual([
    'a/hero.skel.bytes',
    'a/hero.txt',
    'b/hero.png',
    'c/fox-ess.skel',
  ])
  expect([...collapsed.displayNames]).toEqual([
    ['a/hero.skel.bytes', 'hero'],
    ['c/fox-ess.skel', 'fox'],
  ])
})
