declare module '*.css';
declare module '*.png' {
  const image: number;
  export default image;
}
declare module '*.webp' {
  const image: number;
  export default image;
}
declare module '*.mp3' {
  const source: number;
  export default source;
}
