/*
 * Times several ways of opening the same 5,000 encrypted texts, from bare decryption of prepared
 * bytes to variants with their own Base64 decoding. Before the clock starts, one sample must open
 * correctly through `v2`. Each of 41 rounds runs all variants in turn, and the result holds the
 * fastest and the median time of each.
 */
import { decryptString, encryptString } from '../src/core/crypto/texts';
import { fromBase64, fromUtf8 } from '../src/core/crypto/encoding';
const A='ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';
const V=new Uint8Array(128).fill(255); for(let i=0;i<64;i++) V[A.charCodeAt(i)]=i;
/**
 * Gathers six bits per character, writes a byte once eight are there, and returns the position
 * after the last byte. For `TW`, 19 and 22 make 12 bits: the upper eight are 77, and four stay
 * over. The Uint8Array keeps only the low eight bits of what is stored, so older bits in `bits` do
 * no harm.
 */
function dec64(text:string, out:Uint8Array, at:number, start:number, end:number){
  let bits=0, n=0;
  for(let i=start;i<end;i++){ bits=(bits<<6)|(V[text.charCodeAt(i)] as number); n+=6; if(n>=8){ n-=8; out[at++]=bits>>n; } }
  return at;
}
const D=new TextDecoder('utf-8',{ignoreBOM:true});
const P='e2ee:v1:';
async function v2(key:CryptoKey,stored:string){
  // Searching from index 8 passes over both colons of the prefix. Code 61 is `=`, padding that
  // carries no bytes.
  const sep=stored.indexOf(':',8); let end=stored.length; while(stored.charCodeAt(end-1)===61) end--;
  // 12 bytes for the IV, then three for every four characters: 10 characters without padding give
  // floor(7.5) = 7.
  const buf=new Uint8Array(12+Math.floor((end-sep-1)*3/4));
  dec64(stored,buf,0,8,sep); dec64(stored,buf,12,sep+1,end);
  try { return D.decode(await crypto.subtle.decrypt({name:'AES-GCM',iv:buf.subarray(0,12)},key,buf.subarray(12))); } catch { return 'x' }
}
/**
 * Shared by `v4` and `v5`, which overwrite it for each text. This works because they fill it and
 * call `decrypt` without a pause between, and `decrypt` copies its input during the call. A sealed
 * text must fit into the 65,524 bytes after the IV.
 */
let S=new Uint8Array(65536);
async function v4(key:CryptoKey,stored:string){
  const sep=stored.indexOf(':',8); let end=stored.length; while(stored.charCodeAt(end-1)===61) end--;
  dec64(stored,S,0,8,sep); const e=dec64(stored,S,12,sep+1,end);
  try { return D.decode(await crypto.subtle.decrypt({name:'AES-GCM',iv:S.subarray(0,12)},key,S.subarray(12,e))); } catch { return 'x' }
}
function v5(key:CryptoKey,stored:string){
  const sep=stored.indexOf(':',8); let end=stored.length; while(stored.charCodeAt(end-1)===61) end--;
  dec64(stored,S,0,8,sep); const e=dec64(stored,S,12,sep+1,end);
  return crypto.subtle.decrypt({name:'AES-GCM',iv:S.subarray(0,12)},key,S.subarray(12,e)).then(b=>D.decode(b),()=>'x');
}
async function v3(key:CryptoKey,stored:string){
  const sep=stored.indexOf(':',8);
  try { return D.decode(await crypto.subtle.decrypt({name:'AES-GCM',iv:fromBase64(stored.slice(8,sep))},key,fromBase64(stored.slice(sep+1)))); } catch { return 'x' }
}
export async function run() {
  const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
  const texts = Array.from({ length: 5000 }, (_, index) => `Сообщение ${index}: увидимся в семь у метро?`);
  const stored = await Promise.all(texts.map((text) => encryptString(key, text)));
  if (await v2(key,stored[7]!)!==texts[7]) throw new Error('v2');
  const split = stored.map(t=>t.split(':').slice(2)) as [string,string][];
  const bytes = split.map(([a,b])=>({iv:fromBase64(a),sealed:fromBase64(b)}));
  const log:Record<string,number[]>={};
  const time=async(n:string,f:()=>unknown)=>{const t=performance.now(); await f(); (log[n]??=[]).push(Math.round(performance.now()-t))};
  const one=async(b:any)=>{ return await crypto.subtle.decrypt({name:'AES-GCM',iv:b.iv},key,b.sealed) };
  for(let i=0;i<41;i++){
    await time('bare',()=>Promise.all(bytes.map(({iv,sealed})=>crypto.subtle.decrypt({name:'AES-GCM',iv},key,sealed))));
    await time('bare in async',()=>Promise.all(bytes.map(one)));
    await time('bare+utf8',()=>Promise.all(bytes.map(async b=>D.decode(await one(b)))));
    await time('own',()=>Promise.all(stored.map(t=>decryptString(key,t))));
    await time('v2',()=>Promise.all(stored.map(t=>v2(key,t))));
    await time('v4',()=>Promise.all(stored.map(t=>v4(key,t))));
    await time('v5',()=>Promise.all(stored.map(t=>v5(key,t))));
    await time('v3',()=>Promise.all(stored.map(t=>v3(key,t))));
  }
  // The sort puts the 41 times in order, so index 20 is the median.
  for (const k in log) log[k]=[Math.min(...log[k]!), log[k]!.sort((a,b)=>a-b)[20]!];
  return log;
}
