// Who may import whom, and the check that holds the sources to it.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path/posix';
import { parseSync } from 'oxc-parser';
import { root } from './setup.mjs';

/** The pages' floors, from below: a folder imports the rows before its own, and none of its neighbours. */
const PAGES = [
  ['common'],
  ['ui/shared', 'ui/styles', 'ui/bridge.ts'],
  ['ui/kit'],
  ['ui/service', 'ui/media'],
  ['model'],
  ['ui/projects'],
  ['ui/film'],
  ['ui/documentary'],
  ['ui/board'],
  ['ui/veloran'],
  ['ui/fullmovie', 'ui/mediapool', 'ui/reels'],
  ['ui/shell'],
  ['ui'],
];

/**
 * The rows under a floor, its own left out, which is what bars neighbours: below(2) holds common,
 * ui/shared, ui/styles and ui/bridge.ts.
 */
const below = (floor) => PAGES.slice(0, floor).flat();

/**
 * Entries after the spread replace those made from PAGES: model would get all of below(4), here it
 * keeps two. An empty list still lets a folder import itself.
 */
const MAY_IMPORT = {
  ...Object.fromEntries(PAGES.flatMap((row, floor) => row.map((name) => [name, below(floor)]))),
  // Pure rules, wherever a folder of this name lies.
  model: ['common', 'ui/shared'],
  studio: [...below(3), 'ui/media', 'studio/model'],
  'studio/model': ['common', 'ui/shared'],
  shell: [],
  bridge: ['common', 'shell'],
  backend: ['common', 'shell'],
  service: ['common', 'backend/tools', 'shell/instance.ts'],
};

/**
 * The slash keeps ui/film from taking in ui/filmstrip/a.ts; equality serves entries that name one
 * file, such as shell/instance.ts.
 */
const isIn = (file, name) => file === name || file.startsWith(`${name}/`);

/**
 * Longest name first, so that find meets studio/model before studio and ui/kit before ui.
 */
const floors = Object.keys(MAY_IMPORT).sort((one, other) => other.length - one.length);

/**
 * ui/film/model/cut.ts counts as model, not ui/film; studio/model is untouched, as the pattern
 * wants ui/ in front.
 */
const floorOf = (file) =>
  /^ui\/.*\bmodel\//.test(file) ? 'model' : floors.find((name) => isIn(file, name));

const mayImport = (file, target) => {
  const floor = floorOf(file);
  if (floor === floorOf(target)) return true;
  // Below the films the rules of a folder are its own.
  const houses = [floor, ...MAY_IMPORT[floor]];
  // Floors that list model may use the model folder of any page. ui/kit does not, yet reaches
  // ui/kit/model/ by the path test below.
  if (floorOf(target) === 'model' && houses.includes('model')) return true;
  return houses.some((name) => isIn(target, name));
};

const importsOf = (file) => {
  const source = readFileSync(join(root, file), 'utf8');
  const { staticImports, staticExports, dynamicImports } = parseSync(file, source).module;
  // An import for its effect alone has no entries, and every() would call it a type import, hence
  // the length test. A dynamic import gives only a span, quotes included.
  const found = [
    ...staticImports.map(({ moduleRequest, entries }) => ({
      path: moduleRequest.value,
      isType: entries.length > 0 && entries.every(({ isType }) => isType),
    })),
    ...staticExports
      .flatMap(({ entries }) => entries)
      .filter(({ moduleRequest }) => moduleRequest)
      .map(({ moduleRequest, isType }) => ({ path: moduleRequest.value, isType })),
    ...dynamicImports.map(({ moduleRequest: { start, end } }) => ({
      path: source.slice(start + 1, end - 1),
      isType: false,
    })),
  ];
  // Packages drop out; '../kit/a.css?inline' in ui/film/b.ts becomes ui/kit/a.css, the form that
  // the floors and the map's keys have.
  return found
    .filter(({ path }) => path.startsWith('.'))
    .map(({ path, isType }) => ({ target: join(dirname(file), path.split('?')[0]), isType }));
};

/** The first way that leads from a file back to itself; types alone may go round. */
const findCircle = (imports) => {
  const done = new Set();
  const walk = (file, way) => {
    if (way.includes(file)) return [...way.slice(way.indexOf(file)), file];
    if (done.has(file)) return null;
    for (const { target, isType } of imports.get(file) ?? []) {
      const circle = isType ? null : walk(target, [...way, file]);
      if (circle) return circle;
    }
    // Marked only once its imports led to no circle, so a file reached by many ways is walked
    // once.
    done.add(file);
    return null;
  };
  for (const file of imports.keys()) {
    const circle = walk(file, []);
    if (circle) return circle;
  }
  return null;
};

const folders = Object.keys(MAY_IMPORT).filter((name) => !name.includes('/') && name !== 'model');
const files = folders
  .flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true }).map((name) =>
      join(folder, name.replaceAll('\\', '/')),
    ),
  )
  .filter((name) => /\.tsx?$/.test(name) && !/\.test\.tsx?$/.test(name));
const imports = new Map(files.map((file) => [file, importsOf(file)]));

/**
 * Type imports count here, though findCircle lets them pass.
 */
const faults = files.flatMap((file) =>
  imports
    .get(file)
    .filter(({ target }) => !mayImport(file, target))
    .map(({ target }) => `${file} imports ${target}: ${floorOf(file)} does not stand on it.`),
);
const circle = findCircle(imports);
if (circle) faults.push(`These import each other: ${circle.join(' → ')}`);
if (faults.length > 0) {
  console.log(faults.join('\n'));
  process.exit(1);
}
