/**
 * Copies values between the main process and a page, like structured cloning. A value becomes a JSON text and a list of
 * byte blocks, so binary data needs no conversion. Runs on both sides.
 */
interface ClonedValue {
  text: string;
  /**
   * Tagged nodes refer to blocks by index, so the order must survive the transfer.
   */
  blocks: Uint8Array[];
}

/** Stands in the JSON text for a value that JSON lacks. The key "$" names the kind. */
type Tagged = { $: string; [field: string]: unknown };

/**
 * Keyed by the names that kindOf gives for views. A Node Buffer reports "Uint8Array" and so needs
 * no entry.
 */
const VIEWS: Record<string, new (buffer: ArrayBuffer) => ArrayBufferView> = {
  Int8Array,
  Uint8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
  DataView,
};

/**
 * An error whose name isn't listed here is rebuilt as a plain Error.
 */
const ERRORS: Record<string, ErrorConstructor> = {
  Error,
  EvalError,
  RangeError,
  ReferenceError,
  SyntaxError,
  TypeError,
  URIError,
};

/**
 * Takes "Map" out of "[object Map]". Instances of ordinary classes give "Object", so they are
 * encoded as records and lose their class.
 */
const kindOf = (value: object) => Object.prototype.toString.call(value).slice(8, -1);

const refuse = (): never => {
  throw new Error('An object could not be cloned.');
};

/**
 * Turns a value into a tree that JSON can hold, setting binary data aside as blocks. Objects are
 * numbered from 0 in the order in which they are first met, a container before its contents. The
 * Decoder counts in the same way without being told the numbers, so any change of order must be
 * made in both classes.
 */
class Encoder {
  readonly blocks: Uint8Array[] = [];
  /** The index of each encoded object. A repeated object is sent as its index. */
  private readonly places = new Map<object, number>();

  encode(value: unknown): unknown {
    switch (typeof value) {
      case 'string':
      case 'boolean':
        return value;
      case 'number':
        // JSON would turn NaN and the infinities into null, and -0 into 0.
        return Number.isFinite(value) && !Object.is(value, -0) ? value : { $: 'number', text: numberText(value) };
      case 'undefined':
        return { $: 'undefined' };
      case 'bigint':
        return { $: 'bigint', text: String(value) };
      case 'object':
        return value === null ? null : this.encodeObject(value);
      default:
        return refuse();
    }
  }

  private encodeObject(value: object): unknown {
    const place = this.places.get(value);
    if (place !== undefined) return { $: 'again', place };
    // Registered before its contents are encoded, so an object that holds itself finds its own
    // number instead of recursing forever.
    this.places.set(value, this.places.size);
    if (Array.isArray(value)) return this.encodeList(value);
    if (ArrayBuffer.isView(value)) {
      // Covers only the view's own bytes, not the whole buffer behind it. Two views of one buffer
      // therefore become separate blocks.
      this.blocks.push(new Uint8Array(value.buffer as ArrayBuffer, value.byteOffset, value.byteLength));
      return { $: 'bytes', view: kindOf(value), block: this.blocks.length - 1 };
    }
    const kind = kindOf(value);
    switch (kind) {
      case 'Object':
        return this.encodeRecord(value as Record<string, unknown>);
      case 'ArrayBuffer':
        this.blocks.push(new Uint8Array(value as ArrayBuffer));
        return { $: 'bytes', block: this.blocks.length - 1 };
      case 'Date':
        return { $: 'date', time: this.encode((value as Date).getTime()) };
      case 'RegExp':
        return { $: 'pattern', source: (value as RegExp).source, flags: (value as RegExp).flags };
      case 'Map':
        // Flattens one level, so pairs become key, value, key, value, while keys and values that
        // are arrays stay whole.
        return { $: 'map', entries: [...(value as Map<unknown, unknown>)].flat(1).map((item) => this.encode(item)) };
      case 'Set':
        return { $: 'set', items: [...(value as Set<unknown>)].map((item) => this.encode(item)) };
      case 'Error': {
        const { name, message, stack } = value as Error;
        return { $: 'error', name, message, stack };
      }
      case 'Boolean':
      case 'Number':
      case 'String':
        return { $: 'boxed', value: this.encode(value.valueOf()) };
      default:
        return refuse();
    }
  }

  private encodeList(list: unknown[]): unknown {
    const copy: unknown[] = [];
    for (let index = 0; index < list.length; index += 1) {
      // Passes on the items encoded so far, because encoding their objects a second time would
      // turn them into references to themselves.
      if (!(index in list)) return this.encodeSparse(list, copy);
      copy.push(this.encode(list[index]));
    }
    return copy;
  }

  /** Encodes an array with empty slots. `encoded` has the items before the first empty slot. */
  private encodeSparse(list: unknown[], encoded: unknown[]): Tagged {
    const entries: [number, unknown][] = encoded.map((item, index) => [index, item]);
    for (let index = encoded.length; index < list.length; index += 1) {
      if (index in list) entries.push([index, this.encode(list[index])]);
    }
    // [1, empty, 3] becomes length 3 with the entries [0, 1] and [2, 3]. The length is needed for
    // gaps at the end.
    return { $: 'sparse', length: list.length, entries };
  }

  private encodeRecord(record: Record<string, unknown>): unknown {
    // Has no prototype, so that "__proto__" is an ordinary key.
    const copy: Record<string, unknown> = Object.create(null);
    for (const key of Object.keys(record)) copy[key] = this.encode(record[key]);
    // A record with a key "$" of its own would look like a tagged node, so its fields travel as a
    // list of pairs: { $: 1 } becomes the kind "record" with the fields [["$", 1]].
    return '$' in copy ? { $: 'record', fields: Object.entries(copy) } : copy;
  }
}

const numberText = (value: number) => (Object.is(value, -0) ? '-0' : String(value));

/**
 * Rebuilds the value, reusing the arrays and records of the parsed tree. Each rebuilt object is
 * added to the list before its contents are decoded, which gives it the number that the Encoder
 * used and lets inner references find it.
 */
class Decoder {
  private readonly objects: object[] = [];

  constructor(private readonly blocks: ArrayBuffer[]) {}

  decode(node: unknown): unknown {
    if (typeof node !== 'object' || node === null) return node;
    if (Array.isArray(node)) {
      this.objects.push(node);
      for (let index = 0; index < node.length; index += 1) node[index] = this.decode(node[index]);
      return node;
    }
    // Comes before the push, because a tagged node isn't itself an object of the value:
    // "undefined" and "again", for instance, take no number.
    if ('$' in node) return this.decodeTagged(node as Tagged);
    this.objects.push(node);
    const record = node as Record<string, unknown>;
    for (const key of Object.keys(record)) {
      const value = record[key];
      // Primitives are already final. Writing to "__proto__" is no problem here, as JSON.parse
      // made it an own field and the assignment changes that field.
      if (typeof value === 'object') record[key] = this.decode(value);
    }
    return record;
  }

  private remember<Kind extends object>(object: Kind): Kind {
    this.objects.push(object);
    return object;
  }

  private decodeTagged(node: Tagged): unknown {
    switch (node.$) {
      case 'undefined':
        return undefined;
      case 'number':
        return Number(node.text);
      case 'bigint':
        return BigInt(node.text as string);
      case 'again':
        // The object may still be incomplete at this point, as in a cycle. Its remaining contents
        // are filled in later.
        return this.objects[node.place as number];
      case 'bytes': {
        const block = this.blocks[node.block as number]!;
        const View = VIEWS[node.view as string];
        // The block holds exactly the view's bytes, so the view spans it from offset 0 and needs
        // no alignment. Without a view name, the block itself is the value.
        return this.remember(View ? new View(block) : block);
      }
      case 'date':
        return this.remember(new Date(this.decode(node.time) as number));
      case 'pattern':
        return this.remember(new RegExp(node.source as string, node.flags as string));
      case 'error': {
        const error = this.remember(new (ERRORS[node.name as string] ?? Error)(node.message as string));
        // Replaces the stack of this decoding with the one from where the error arose.
        error.stack = node.stack as string;
        return error;
      }
      case 'boxed':
        // Object(5) gives a Number object, the counterpart of the valueOf call in the Encoder.
        return this.remember(Object(this.decode(node.value)));
      default:
        return this.decodeCollection(node);
    }
  }

  private decodeCollection(node: Tagged): unknown {
    switch (node.$) {
      case 'map': {
        const map = this.remember(new Map());
        const items = node.entries as unknown[];
        for (let index = 0; index < items.length; index += 2) {
          // The key must be decoded before its value, as it was encoded, or the object numbers
          // would shift.
          const key = this.decode(items[index]);
          map.set(key, this.decode(items[index + 1]));
        }
        return map;
      }
      case 'set': {
        const set = this.remember(new Set());
        for (const item of node.items as unknown[]) set.add(this.decode(item));
        return set;
      }
      case 'sparse': {
        // Creates only empty slots, so positions without an entry remain gaps.
        const list = this.remember(new Array(node.length as number));
        for (const [index, item] of node.entries as [number, unknown][]) list[index] = this.decode(item);
        return list;
      }
      case 'record': {
        const record = this.remember({} as Record<string, unknown>);
        for (const [key, value] of node.fields as [string, unknown][]) {
          const field = { value: this.decode(value), writable: true, enumerable: true, configurable: true };
          // Plain assignment to "__proto__" would set the prototype. Defining the property makes
          // it an ordinary field.
          Object.defineProperty(record, key, field);
        }
        return record;
      }
      default:
        throw new Error(`A message holds a value of an unknown kind "${node.$}".`);
    }
  }
}

/** Encodes a value. The blocks still share the caller's memory: send or copy them before the caller changes it. */
export function encodeValue(value: unknown): ClonedValue {
  const encoder = new Encoder();
  const tree = encoder.encode(value);
  // The tree is an object or a primitive that JSON knows, even for undefined, so stringify yields
  // a text for it.
  return { text: JSON.stringify(tree), blocks: encoder.blocks };
}

/** Decodes a value. It takes over the blocks' memory instead of copying them. */
export function decodeValue(text: string, blocks: ArrayBuffer[]): unknown {
  return new Decoder(blocks).decode(JSON.parse(text));
}
