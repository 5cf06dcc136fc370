/** Page tests load an area's own markup and styles. */
declare module '*.html?raw' {
  const markup: string;
  export default markup;
}
declare module '*.css';
