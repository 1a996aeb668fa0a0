import { parseArgs } from 'node:util';
import type { Machine, MachineOptions } from './machine';
import { driveOnce, finish, type ScenarioResult } from './scenario';

export interface Random {
  /** Returns a number from 0 up to, but not including, the limit. It can have a fraction. */
  below(limit: number): number;
  pick<Item>(items: readonly Item[]): Item;
}

export interface Step<World> {
  /** How often the step is chosen, relative to the other possible steps. */
  weight: number;
  isPossible?: (world: World) => boolean;
  /** Takes the step. All choices must use `random`, so that the step can be repeated. */
  take: (world: World, random: Random) => Promise<void>;
}

/** Names of steps, each with the seed for its choices: "draw:17 copy". */
type StepList = string;

interface Walk<World> extends MachineOptions {
  /** Name of the scenario and its file. */
  name: string;
  steps: Record<string, Step<World>>;
  begin(machine: Machine): Promise<World>;
  /** Checks the result after each step, and throws if something is wrong. */
  check?: (world: World) => Promise<void>;
  /** Sequences of steps that run by default. */
  usual: (StepList | { seed: number; count: number })[];
}

const NUMBERS = 1000;

function createRandom(seed: number): Random {
  let state = seed;
  // The Mulberry32 algorithm, which gives unrelated numbers for neighbouring seeds.
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  const below = (limit: number) => next() * limit;
  return { below, pick: (items) => items[Math.floor(below(items.length))]! };
}

/** Returns the name of the next step, or undefined at the end. */
type Guide<World> = (world: World) => string | undefined;

function chooseSteps<World>(steps: Walk<World>['steps'], seed: number, count: number): Guide<World> {
  const random = createRandom(seed);
  let left = count;
  return (world) => {
    if (left-- === 0) return undefined;
    const possible = Object.entries(steps).filter(([, { isPossible }]) => isPossible?.(world) ?? true);
    let place = random.below(possible.reduce((sum, [, { weight }]) => sum + weight, 0));
    const [name] = possible.find(([, { weight }]) => {
      place -= weight;
      return place < 0;
    })!;
    return `${name}:${Math.floor(random.below(NUMBERS))}`;
  };
}

/** Repeats a list of steps. Steps that are impossible, because earlier ones were removed, are skipped. */
function repeatSteps<World>(steps: Walk<World>['steps'], list: readonly string[]): Guide<World> {
  const left = [...list];
  return (world) => {
    while (left.length > 0) {
      const step = left.shift()!;
      if (steps[step.split(':')[0]!]!.isPossible?.(world) ?? true) return step;
    }
    return undefined;
  };
}

type Failure = ScenarioResult & { taken: string[] };

/** Takes the steps on a new machine until one fails. */
async function walkOnce<World>(walk: Walk<World>, folder: string, guide: Guide<World>): Promise<Failure | null> {
  const taken: string[] = [];
  async function drive(machine: Machine): Promise<void> {
    const world = await walk.begin(machine);
    for (let step = guide(world); step; step = guide(world)) {
      taken.push(step);
      console.log(`${taken.length}. ${step}`);
      const [name, number = '0'] = step.split(':');
      await walk.steps[name!]!.take(world, createRandom(Number(number)));
      await walk.check?.(world);
    }
  }
  const result = await driveOnce(folder, drive, walk);
  return result.ok ? null : { ...result, taken };
}

/** Identifies an error by its message without numbers. */
const nameFault = (error: unknown) => String(error).split('\n')[0]!.replaceAll(/\d+/g, '');

/** Removes steps as long as the same error still happens, first many at a time, then fewer. */
async function shorten<World>(walk: Walk<World>, { taken, error }: Failure): Promise<string[]> {
  let steps = taken;
  for (let size = steps.length >> 1; size >= 1; size >>= 1) {
    // The last step is kept, because it fails.
    for (let end = steps.length - 1; end > 0; end = Math.min(end - size, steps.length - 1)) {
      const fewer = steps.toSpliced(Math.max(0, end - size), Math.min(size, end));
      const failure = await walkOnce(walk, `${walk.name}/shortened`, repeatSteps(walk.steps, fewer));
      if (!failure || nameFault(failure.error) !== nameFault(error)) continue;
      steps = failure.taken;
      console.log(`${steps.length} steps are enough: ${steps.join(' ')}`);
    }
  }
  return steps;
}

function readOptions() {
  const text = { type: 'string' } as const;
  const { values } = parseArgs({ options: { seed: text, steps: text, repeat: text, shorten: { type: 'boolean' } } });
  const { seed, steps, repeat, shorten: isShortened } = values;
  const { random, floor } = Math;
  const chosen = seed || steps ? { seed: Number(seed ?? floor(random() * 1e6)), count: Number(steps ?? 50) } : repeat;
  return { chosen, isShortened };
}

/**
 * Runs a scenario that takes a person's steps in random order. Options choose other steps than usual: a `--seed`, a
 * number of `--steps`, or a list to `--repeat`. `--shorten` finds the steps that cause an error.
 */
export async function walkAtRandom<World>(walk: Walk<World>): Promise<never> {
  const start = performance.now();
  const { chosen, isShortened } = readOptions();
  for (const each of chosen ? [chosen] : walk.usual) {
    const failure =
      typeof each === 'string'
        ? await walkOnce(walk, walk.name, repeatSteps(walk.steps, each.split(' ')))
        : await walkOnce(walk, `${walk.name}/${each.seed}`, chooseSteps(walk.steps, each.seed, each.count));
    if (!failure) continue;
    const steps = isShortened ? await shorten(walk, failure) : failure.taken;
    console.error(`After ${JSON.stringify(each)}. To repeat it, or with --shorten to find the steps that it needs:`);
    console.error(`npm run e2e ${walk.name} -- --repeat="${steps.join(' ')}"`);
    return finish(walk.name, start, failure);
  }
  return finish(walk.name, start, { ok: true, files: [] });
}
