/** Made by the build: the script of `readFinishedSchema`. */
declare module 'virtual:finished-schema' {
  const script: string;
  export default script;
}
