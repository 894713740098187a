/*
 * Defines the revisions of the process, initialized at compile time so that constructors of static
 * objects can already use them.
 */
#include "graph/QORGraphRevision.h"

constinit QORGraphRevision QORGraphRevision::Structure;
constinit QORGraphRevision QORGraphRevision::WeakReferences;
constinit QORGraphRevision QORGraphRevision::Successions;
constinit QORGraphRevision QORGraphRevision::MappedVertices;
constinit QORGraphRevision QORGraphRevision::FilterPaths;
constinit QORGraphRevision QORGraphRevision::Materials;
