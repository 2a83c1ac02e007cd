/** `T`, read-only down to its inner records and lists. */
export type DeepReadonly<T> = T extends Blob | string
  ? T
  : T extends object
    ? { readonly [Key in keyof T]: DeepReadonly<T[Key]> }
    : T;
