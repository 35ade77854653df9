#pragma once

#include <map>
#include <span>
#include <vector>

namespace vnx::SDF {

class DocImpl;
class Obj;

/// Images of one bit per pixel that the next save encodes as JBIG2.
struct JBIG2Queue {
    static JBIG2Queue& Of(DocImpl& doc);

    std::vector<Obj*> images;  ///< indirect records, in the order of their creation
    int batch_size = 1;        ///< so many images share one symbol dictionary
    double threshold = 0.85;   ///< as the host gave it; only identical symbols are shared, whatever it is
    /// From a queued image to another encoding of it: the smaller one stays, under the number of the image.
    std::map<Obj*, Obj*> alternatives;
};

/// Encodes images of one bit per pixel, whatever they were encoded with, and gives them one dictionary. Throws for one
/// that is damaged.
void EncodeAsJBIG2(std::span<Obj* const> images);
/// Encodes the images and empties the queue.
void EncodeQueuedJBIG2(JBIG2Queue& queue);

}  // namespace vnx::SDF
