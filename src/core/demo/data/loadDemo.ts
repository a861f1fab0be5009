import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import type { z } from 'zod';
import { errorText } from '../../../shared/base/text.js';
import { compareUnits } from '../../../shared/day/compareText.js';
import type { Language } from '../../../shared/i18n/texts.js';
import { type DemoScenario, type DemoWorld, scenarioSchema, worldSchema } from './format.js';
import { type DemoProblem, DemoValidationError, type Finding, formatPlace } from './problems.js';
import { referenceFindings } from './referenceFindings.js';
import { shapeFindings } from './shapeFindings.js';
import { localizeScenario, localizeWorld } from './textPairs.js';
import { timeFindings } from './timeFindings.js';
import { worldFindings } from './worldFindings.js';

export const WORLD_FILE = 'world.json';
export const SCENARIO_FOLDER = 'scenarios';
const SCENARIO_ENDING = '.json';

export interface DemoData {
  readonly world: DemoWorld;
  /** By id. */
  readonly scenarios: readonly DemoScenario[];
}

/** Reads a folder of demo data in one language, or throws a `DemoValidationError` with everything that is wrong. */
export async function loadDemo(demoDir: string, language: Language = 'de'): Promise<DemoData> {
  const problems: DemoProblem[] = [];
  const rawWorld = await readJson(demoDir, WORLD_FILE, problems);
  const world = rawWorld && validateWorld(localizeWorld(rawWorld.value, language), WORLD_FILE, problems);

  const scenarios: DemoScenario[] = [];
  for (const id of await scenarioIds(demoDir, problems)) {
    const file = scenarioFile(id);
    const raw = await readJson(demoDir, file, problems);
    const scenario = raw && validateScenario(localizeScenario(raw.value, language), file, world, problems);
    if (scenario === undefined) continue;
    scenarios.push(scenario);
    if (scenario.id === id) continue;
    problems.push({ file, path: 'id', message: `must be the file name without ".json" ("${id}")` });
  }
  problems.push(...dayCollisions(scenarios));

  if (world === undefined || problems.length > 0) throw new DemoValidationError(problems);
  return { world, scenarios: scenarios.sort((a, b) => compareUnits(a.id, b.id)) };
}

/** Adds the problems of the file to the list, and answers the world when it has none. */
export function validateWorld(raw: unknown, file: string, problems: DemoProblem[]): DemoWorld | undefined {
  return validate(worldSchema, raw, file, problems, worldFindings);
}

/** Without a world the references stay unchecked: all of them would be unknown, and hide the one real fault. */
export function validateScenario(
  raw: unknown,
  file: string,
  world: DemoWorld | undefined,
  problems: DemoProblem[],
): DemoScenario | undefined {
  return validate(scenarioSchema, raw, file, problems, (scenario) => [
    ...timeFindings(scenario),
    ...(world === undefined ? [] : referenceFindings(scenario, world)),
  ]);
}

function validate<Value>(
  schema: z.ZodType<Value>,
  raw: unknown,
  file: string,
  problems: DemoProblem[],
  findingsOf: (value: Value) => Iterable<Finding>,
): Value | undefined {
  const parsed = schema.safeParse(raw);
  const findings = [...(parsed.success ? findingsOf(parsed.data) : shapeFindings(parsed.error.issues, raw))];
  for (const [place, message] of findings) problems.push({ file, path: formatPlace(place), message });
  return findings.length === 0 ? parsed.data : undefined;
}

async function readJson(
  demoDir: string,
  file: string,
  problems: DemoProblem[],
): Promise<{ readonly value: unknown } | undefined> {
  try {
    const text = await readFile(path.join(demoDir, file), 'utf8');
    // Editors on Windows write a byte order mark.
    return { value: JSON.parse(text.replace(/^\uFEFF/, '')) };
  } catch (error) {
    const message = error instanceof SyntaxError ? `not valid JSON (${errorText(error)})` : 'file not found';
    problems.push({ file, path: '', message });
    return undefined;
  }
}

/** What the names of the files say, in their order. */
async function scenarioIds(demoDir: string, problems: DemoProblem[]): Promise<string[]> {
  const entries = await readdir(path.join(demoDir, SCENARIO_FOLDER)).catch(() => null);
  if (entries === null) problems.push({ file: SCENARIO_FOLDER, path: '', message: 'folder not found' });
  const names = (entries ?? []).filter((name) => name.endsWith(SCENARIO_ENDING)).sort(compareUnits);
  if (names.length === 0 && problems.length === 0) {
    problems.push({ file: SCENARIO_FOLDER, path: '', message: 'no scenario file (*.json)' });
  }
  return names.map((name) => name.slice(0, -SCENARIO_ENDING.length));
}

function scenarioFile(id: string): string {
  return `${SCENARIO_FOLDER}/${id}${SCENARIO_ENDING}`;
}

function* dayCollisions(scenarios: readonly DemoScenario[]): Generator<DemoProblem> {
  const idByDay = new Map<string, string>();
  for (const { id, week, weekday } of scenarios) {
    const day = `week ${week}, ${weekday}`;
    const other = idByDay.get(day);
    idByDay.set(day, id);
    if (other === undefined) continue;
    yield { file: scenarioFile(id), path: 'weekday', message: `same day as scenario "${other}" (${day})` };
  }
}
