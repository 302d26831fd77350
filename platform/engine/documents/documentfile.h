#pragma once

#include "documents/files.h"
#include "documents/state.h"

/// The file of a document: all of it but its history, with exact floats and bytes.
///
/// Numbers are little-endian. A text or a list begins with its count, of 32 bits.
///
///   file      "KELDOC\r\n", u32 version, u64 length of the rest, u32 CRC-32 of the rest;
///             json metadata, list of (text key, text object), list of page
///   page      json metadata, list of tag, i64 next tag id, list of item, 4 f32 extent,
///             list of (text key, pen style), list of (text key, font style), list of layer
///   tag       i64 id (ascending), text name, u8 has metadata, [json]
///   item      i32 type, what the type has, list of i64 tag id
///   layer     text name, u32 colour, list of (i64 type, what the type has)
///   json      u8 kind, then nothing, text, f64, u8, list of (text, json), list of json, or i64
namespace kelantor {

std::string encodeDocument(const DocumentImage& image);

/// Whether it begins with the mark.
bool isDocumentFile(InputFile& file);
/// Fills a new document. Takes nothing on trust, even under a right checksum.
void decodeDocument(InputFile& file, DocumentState& document);

}  // namespace kelantor
