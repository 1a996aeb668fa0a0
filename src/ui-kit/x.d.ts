/**
 * Declares an importable constant whose type is the literal 1.
 */
export declare const a = 1;
