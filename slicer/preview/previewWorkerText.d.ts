/** `previewWorker.ts` as one script; written by the build. */
declare module 'virtual:preview-worker' {
  const script: string;
  export default script;
}
