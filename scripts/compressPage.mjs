import { readdir, readFile, writeFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';

const COMPRESSIBLE = ['.html', '.js', '.css', '.json', '.webmanifest', '.svg', '.wasm'];

/** Above this size, the best quality takes half a minute for the last few percent. */
const MAX_BYTES_FOR_BEST_QUALITY = 1024 * 1024;

async function compress(path) {
  const content = await readFile(path);
  const quality = content.length > MAX_BYTES_FOR_BEST_QUALITY ? 8 : constants.BROTLI_MAX_QUALITY;
  const [brotli, gzipped] = await Promise.all([
    promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: quality } }),
    promisify(gzip)(content, { level: constants.Z_BEST_COMPRESSION }),
  ]);
  await Promise.all([writeFile(`${path}.br`, brotli), writeFile(`${path}.gz`, gzipped)]);
}

/** Leaves compressed copies beside the files of the built page, for the server to send. */
export function compressPage() {
  return {
    name: 'compress-page',
    async writeBundle({ dir }) {
      const names = await readdir(dir, { recursive: true });
      const compressible = names.filter((name) => COMPRESSIBLE.includes(extname(name)));
      await Promise.all(compressible.map((name) => compress(join(dir, name))));
    },
  };
}
